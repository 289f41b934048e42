import time

import init


def on_exit():
    if not init.restarted:
        time.sleep(5)  # like a game that saves
