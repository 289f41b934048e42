import init


def on_exit():
    init.save("the second run")
    init.menu = None
