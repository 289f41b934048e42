# A developer attaches a debugger to the running game, steps through it, detaches, and attaches again.
import subprocess
import sys

import render

VISITS = [
    ["b init.py:28", "restart", "p 50 * number", "r", "n", "n", "n", "q"],
    ["c", "clear", "p 'back in', __name__", "q"],
]
debugger = None


def init(argument):
    pass


def start():
    render.logic = step


def step():
    answer = double(2)
    visit()


def double(number):
    return 2 * number


def visit():
    global debugger
    if debugger and debugger.poll() is None:
        return
    if debugger:
        print open("heard.txt").read()
        print "Is traced:", sys.gettrace() is not None
    if not VISITS:
        render.logic = None
        raise ValueError("no more visits")
    with open("typed.txt", "w") as typed:
        typed.write("\n".join(VISITS.pop(0)) + "\n")
    with open("typed.txt") as typed, open("heard.txt", "w") as heard:
        debugger = subprocess.Popen(["python3", "script/engine/jdb.py", "PORT"], stdin=typed, stdout=heard)
