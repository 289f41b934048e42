import sys
import thread


def init(argument):
    pass


def start():
    sys.setrecursionlimit(1 << 30)
    thread.start_new_thread(overflow, ())


def overflow():
    overflow()
