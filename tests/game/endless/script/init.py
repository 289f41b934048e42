import os
import subprocess
import time

import game3d


def init(argument):
    pass


def run_later(signals):
    subprocess.Popen(["sh", "-c", signals, str(os.getpid())])


# This blocks all messages, including the one that ends the game.
def start():
    run_later("kill -s TERM $0; kill -s TERM $0; sleep 1.5; kill -s TERM $0")
    while True:
        game3d.show_msg_box("Try again?")  # must not open, because the game is ending
        time.sleep(0.05)
