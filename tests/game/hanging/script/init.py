import render


def init(argument):
    pass


def start():
    render.logic = wait_too_long


def wait_too_long():
    while "in 'wait_too_long'" not in open("log.txt").read():  # the watchdog's answer
        pass
    render.logic = None
