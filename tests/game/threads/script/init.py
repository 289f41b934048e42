# Threads drop UI windows, or find them with the garbage collector, while the game draws them. Each window is part of a
# reference cycle. Its destructor must still run on the main thread.
import collections
import copy
import gc
import math
import os
import sys
import thread
import threading
import time

import C_file
import game3d
import package
import render
import taggeddict
from math3d import matrix, vector

PICTURE = "yard/crate.png"
PLAYED = float(os.environ.get("SECONDS_PLAYED", 4))

windows = collections.deque()
given = collections.deque()  # windows that a thread will drop
work = collections.Counter()
calls = []                   # for each call, whether it was on the main thread
main = thread.get_ident()


class Title(object):
    def __init__(self):
        self.text = render.text("A window that knows its way out")

    def __del__(self):
        self.text.set_color(0)
        calls.append(thread.get_ident() == main)


class Window(object):
    def __init__(self):
        import world
        import world2d
        self.actions = {"close": self.close}
        self.canvas = world2d.canvas()
        self.title = Title()
        self.room = world.scene()
        self.room.create_camera(True)
        self.crate = world.model("yard/crate.gim", self.room)
        self.crate.lod_callback = self.close

        class Picture(world2d.image2d):
            window = self
        self.canvas.add_object(Picture(render.texture(PICTURE)))
        self.canvas.add_object(world2d.sceneobj2d(self.room))

    def close(self, *arguments):
        pass


def allocate():
    circle = []
    circle.append([circle] * 50)


def read():
    with open("script/init.py") as text:
        assert len(text.read()) > 100


def compute():
    turned = copy.copy(matrix.make_rotation_y(math.pi)) * matrix.make_translation(1, 2, 3)
    corner = vector(1, 0, 0) * turned
    corner.y *= 2
    assert (corner - vector(0, 4, 3)).length < 1e-5 and time.clock() > 0
    assert C_file.get_file("init.py", "") == package.get_file("init.py", "")
    assert taggeddict.lock_tagged_dict() and taggeddict.unlock_tagged_dict()


def post():
    game3d.delay_exec(0, lambda: calls.append(thread.get_ident() == main))
    time.sleep(0.001)


def drop():
    if given:
        given.popleft()
    else:
        time.sleep(0.001)


def repeat(step, end):
    """Runs at least once, because on a busy machine a thread may start after the others are done."""
    while not work[step.__name__] or time.time() < end:
        step()
        work[step.__name__] += 1


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("world2d.dll")


def start():
    end = time.time() + PLAYED
    threads = [threading.Thread(target=repeat, args=(step, end)) for step in (allocate, allocate, read, compute, post, drop)]
    for each in threads:
        each.start()
    render.logic = lambda: play(threads)


def play(threads):
    import world
    windows.append(Window())
    given.append(Window())
    if len(windows) > 5:
        windows.popleft()
    if not any(each.isAlive() for each in threads):
        render.logic = lambda: finish(world)
        windows.clear()
        given.clear()
        gc.collect()


def finish(world):
    print "All have worked beside the frames:", sorted(work) == ["allocate", "compute", "drop", "post", "read"]
    print "Calls came on the main thread:", len(calls) > 0 and all(calls)
    print "Windows left:", len(world.get_all_model())
    sys.exit()
