# Plays the game in the folder `inner`. Its first run ends before its second run has written anything.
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
