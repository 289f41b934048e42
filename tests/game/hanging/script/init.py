import sys
import time
import render


def init(argument):
    pass


def start():
    render.logic = wait_too_long


def wait_too_long():
    end = time.time() + 1
    while time.time() < end:
        pass
    render.logic = None
