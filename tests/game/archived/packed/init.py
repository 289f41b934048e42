import sys
from tools import greeting


def init(argument):
    print "init from", __file__, "on", sys.path


def start():
    print greeting.text
    sys.exit()
