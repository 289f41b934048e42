import sys


def init(argument):
    pass


def start():
    sys.setrecursionlimit(1 << 30)
    overflow()


def overflow():
    overflow()
