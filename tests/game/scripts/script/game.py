errors = []


def on_error(text):
    errors.append(text)


def on_exit():
    print "told of", errors
