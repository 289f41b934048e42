# A thread's import takes long, but frames continue. Other threads wait for it if they import something, and the log
# says so. The game can end during an import that never ends, and its exit functions can still import modules.
import atexit
import sys
import threading

import game  # otherwise the first event would import it
import render

frames = 0
is_importing = threading.Event()
is_waiting = threading.Event()


def init(argument):
    pass


def start():
    atexit.register(end)
    threading.Thread(target=load).start()
    is_importing.wait()
    render.logic = count_frames


def load():
    import slow


def load_last():
    import sched
    print "Nobody waits for it any more"


def end():
    load_last()
    last = threading.Thread(target=load_last)
    last.start()
    last.join()


def load_endless():
    import endless


def count_frames():
    global frames
    frames += 1
    if frames == 10:
        print "Ten frames"
        import colorsys
        print "Its turn has come"
        threading.Thread(target=load_endless, name="Endless").start()
        is_waiting.wait()
        sys.exit()
