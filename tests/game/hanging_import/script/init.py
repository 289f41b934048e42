# A thread's import takes long: the game's frames go on. One that imports something itself has to wait for it, and the
# log then tells for whom. It ends without one whose import never does, and what is left for the end may import again.
import atexit
import sys
import threading

import game  # else the first event would import it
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
