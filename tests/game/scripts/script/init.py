import sys
import render


def init(argument):
    print "init", repr(argument)


def start():
    print "start"
    render.logic = Frames()
    raise ValueError("a failing start does not stop the game")


class Frames(object):
    count = 0

    def __call__(self):
        self.count += 1
        if self.count == 1:
            print "first frame"
        if self.count == 30:
            print "leaving"
            sys.exit()
