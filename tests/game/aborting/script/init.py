import os


def init(argument):
    pass


def start():
    os.abort()
