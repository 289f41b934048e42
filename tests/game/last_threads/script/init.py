# Whatever a game's threads do, it ends soon, and none of their lines is lost.
import atexit
import Queue
import sys
import threading
import time

is_over = False


def save():
    while not is_over:
        time.sleep(0.01)
    time.sleep(0.2)
    print "The save is whole"


class Talkative(threading.Thread):
    def _Thread__stop(self):
        threading.Thread._Thread__stop(self)  # whoever joins it goes on from here
        time.sleep(0.2)
        print "Said after its end"


def work():
    try:
        while True:
            pass
    finally:
        print "Busy lets go",  # nobody ends this line


def ignore():
    while True:
        try:
            time.sleep(0.01)
        except:
            pass


lines = Queue.Queue()


def write():
    while True:
        line = lines.get()
        time.sleep(0.05)
        print line
        lines.task_done()


def init(argument):
    pass


def start():
    Talkative(target=save).start()
    for name, target in (("Busy", work), ("Deaf", ignore), ("Waiting", Queue.Queue().get)):
        threading.Thread(target=target, name=name).start()
    for target in write, Queue.Queue().get:
        worker = threading.Thread(target=target)
        worker.daemon = True
        worker.start()
    atexit.register(lines.get)  # never runs, and would never end
    sys.exit()
