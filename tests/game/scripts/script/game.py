import render

errors = []


def on_error(text):
    errors.append(text)
    render.texture("none.png")  # what this logs is not told to it, too


def on_exit():
    print "told of", errors
