import sys

import game3d


def init(argument):
    pass


def start():
    game3d.set_window_size(300, 200, 32, 1)
    game3d.delay_exec(300, fail)


# Each resize message causes another one. Frames must still be drawn, and the hook must still end the game.
def fail():
    sys.excepthook = lambda *exception: sys.exit(3)
    raise ValueError
