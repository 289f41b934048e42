# The game saves a screenshot although it hardly ever draws, and then ends immediately.
import game3d
import render


def save():
    render.set_background_color(0xff0000ff)
    render.save_screen_to_file("saved.png", render.IFF_PNG, True)
    game3d.exit()


def init(argument):
    game3d.set_sleep_frame(1000)


def start():
    game3d.delay_exec(100, save)
