import threading
import time


def on_exit():
    print "good-bye from the archive"
    threading.Thread(target=finish).start()


def finish():
    time.sleep(0.2)
    print "a thread has finished"
