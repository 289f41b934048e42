import atexit
import os
import time

import game3d

# The first run holds the token, starts the second and waits for what it has said when it ends.
token = "restarting in " + os.getcwd()
report = os.path.abspath("report.txt")


def init(argument):
    alone = game3d.single_run(token)
    if argument != "--Restart":
        os.chdir("/")  # the next run begins in the game's folder all the same
        assert alone and game3d.restart()
        while not os.path.exists(report):
            time.sleep(0.01)
    else:
        with open("unfinished", "w") as file:
            print >> file, "restarted with", argument, "and alone" if alone else "but not alone"
        atexit.register(os.rename, "unfinished", report)


def start():
    game3d.exit()
