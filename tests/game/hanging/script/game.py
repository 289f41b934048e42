import sys


def on_error(text):
    print "told of", repr(text)
    sys.exit()
