# The replay makes more calls than the recording, then fewer, and from other places. Then it must get back in step.
import os
import random
import time

import game3d
import render

astray = os.path.exists("astray")
report = open("report.txt", "w", 0)
frames = 0


def here():
    return time.clock()


def other_call():
    return time.clock()


def frame():
    global frames
    frames += 1
    if frames == 1:
        print >> report, random.random()
        if astray:
            print "live:", 0 <= random.random() < 1
    if frames == 2 and not astray:
        time.time(), time.time(), time.ctime(), time.gmtime()
    if frames == 3:
        print >> report, (other_call if astray else here)(), time.time()
    if frames == 6:
        game3d.exit()


def start():
    render.logic = frame
