# Plays the game in the folder `inner`, whose first run ends before its second has anything to say.
import os
import time

import game3d


def init(argument):
    game3d.single_run(os.getcwd())
    os.system('cd inner && "%s"' % os.readlink("/proc/self/exe"))
    while not os.path.exists("inner/report.txt"):
        time.sleep(0.01)


def start():
    game3d.exit()
