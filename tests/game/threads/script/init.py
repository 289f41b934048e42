# Scripts have threads of their own while the game runs.
import sys
import threading
import time

import render

done = []


def work():
    for _ in range(10):
        time.sleep(0.01)
    done.append("worker")


def work_on():
    while "still run: ['Builder']" not in open("log.txt").read():  # which ends nobody else
        pass


def init(argument):
    threading.Thread(target=work).start()
    threading.Thread(target=work_on, name="Builder").start()


def start():
    render.logic = logic


def logic():
    if done:
        print "the worker ran beside the frames"
        render.logic = None
        sys.exit()
