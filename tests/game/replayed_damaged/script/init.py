import time

import game3d
import render

frames = 0


def frame():
    global frames
    frames += 1
    if frames == 1:
        print >> open("report.txt", "w"), time.time()
    if frames == 3:
        print time.strftime("mark") + "ed"
    if frames == 6:
        game3d.exit()


def start():
    render.logic = frame
