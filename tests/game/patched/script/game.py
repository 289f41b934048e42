def on_exit():
    pass
