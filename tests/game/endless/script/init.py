import os
import subprocess
import time

import game3d


def init(argument):
    pass


def tell(signals):
    subprocess.Popen(["sh", "-c", signals, str(os.getpid())])


# It keeps all messages waiting, also that the game is to end.
def start():
    tell("kill -s TERM $0; kill -s TERM $0; sleep 1.5; kill -s TERM $0")
    while True:
        game3d.show_msg_box("Try again?")  # nobody is asked any more
        time.sleep(0.05)
