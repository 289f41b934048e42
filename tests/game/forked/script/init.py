# Forks the process to do work in the background. Each copy ends with its script, in any way that it ends, and the game
# continues. (`threading` does not report a thread's exit code.)
import gc
import os
import sys
import threading

import game3d
import render

notes = open("notes.txt", "w")


def init(argument):
    pass


def start():
    render.logic = work


def leave(name):
    notes.write(name + "\n")
    sys.exit(3)


def fail(name):
    notes.write(name + "\n")
    raise ValueError(name)


def just_return(name):
    notes.write(name + "\n")


class Circle(object):
    def __init__(self, name):
        self.itself, self.note = self, Note(name)


class Note(object):
    def __init__(self, name):
        self.name = name

    def __del__(self):
        notes.write(self.name + "\n")


def collect(name):  # in the game, these objects would wait for the next frame
    Circle(name)
    gc.collect()


def share(name):  # a copy can start threads and continue after they end
    for i in range(2):
        thread = threading.Thread(target=notes.write, args=(name + "\n",))
        thread.start()
        thread.join()
    sys.exit(4)


def fork(where, function):
    copy = os.fork()
    if not copy:
        return function(where + " " + function.__name__)
    print where, function.__name__, os.waitpid(copy, 0)[1] >> 8


def work():
    render.logic = None
    step = iter([leave, fail, just_return, share])

    def fork_next():
        for function in step:
            game3d.delay_exec(0, fork_next)
            return fork("later", function)
        for function in leave, collect:
            thread = threading.Thread(target=fork, args=("thread", function))
            thread.start()
            thread.join()
        sys.exit(fork("frame", leave))

    fork_next()
