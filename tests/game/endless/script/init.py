import os
import subprocess


def init(argument):
    pass


# It keeps all messages waiting, also that the game is to end.
def start():
    subprocess.Popen(["sh", "-c", "kill -s TERM $0; kill -s TERM $0; sleep 1.5; kill -s TERM $0", str(os.getpid())])
    while True:
        pass
