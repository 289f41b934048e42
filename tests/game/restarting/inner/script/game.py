import time

import init


def on_exit():
    if not init.restarted:
        time.sleep(5)  # as one that saves
