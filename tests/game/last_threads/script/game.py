import init


def on_exit():
    init.is_over = True
