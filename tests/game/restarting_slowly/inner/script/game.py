import time

import init


def on_exit():
    if not init.restarted:
        time.sleep(1) # as a game that saves
