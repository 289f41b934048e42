import sys

import game3d


def init(argument):
    pass


def start():
    game3d.set_window_size(300, 200, 32, 1)
    game3d.delay_exec(300, fail)


# Messages never stop, and frames come all the same; so does the end, which the hook asks for.
def fail():
    sys.excepthook = lambda *exception: sys.exit(3)
    raise ValueError
