import render

errors = []


def on_error(text):
    errors.append(text)
    render.texture("none.png")  # the warning that this logs must not call the handler again


def on_exit():
    print "told of", errors
