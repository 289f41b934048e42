import render


def on_exit():
    render.save_screen_to_file("unseen.png", render.IFF_PNG, True)
