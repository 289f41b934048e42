# The game must end soon, whatever its threads do, and no line of their output may be lost.
import Queue
import gc
import sys
import threading
import time

is_over = False


class Diary(object):
    def __init__(self):
        self.itself, self.end = self, End()


class End(object):
    def __del__(self):
        lines.put("The diary ends after %d farewells" % len(farewells))
        lines.join()


def save():
    while not is_over:
        time.sleep(0.01)
    time.sleep(0.2)
    Diary()
    gc.collect()
    print "The save is whole"


class LateThread(threading.Thread):
    def _Thread__stop(self):
        threading.Thread._Thread__stop(self)  # a thread that joins this one continues now
        time.sleep(0.2)
        print "Said after its end"


def work():
    try:
        while True:
            pass
    finally:
        print "Busy lets go",  # without a line break


def ignore():
    while True:
        try:
            time.sleep(0.01)
        except:
            pass


def tick():
    while True:
        time.sleep(0.001)


lines = Queue.Queue()


def write():
    while True:
        line = lines.get()
        time.sleep(0.05)
        print line
        lines.task_done()


farewells = ["Farewell"]


def say_farewell():  # runs once, while daemon threads are still working
    lines.put(farewells.pop())
    lines.join()


def init(argument):
    pass


def start():
    LateThread(target=save).start()
    for name, target in (("Busy", work), ("Deaf", ignore), ("Waiting", Queue.Queue().get)):
        threading.Thread(target=target, name=name).start()
    for target in write, tick, Queue.Queue().get:
        worker = threading.Thread(target=target)
        worker.daemon = True
        worker.start()
    sys.exitfunc = say_farewell
    sys.exit()
