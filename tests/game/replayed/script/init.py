# Logs everything that the game reads from outside. A replay must read the same, whatever its other threads do. The
# files in kivo.xml belong to the player, under any name that a script uses for them. Mods appear and disappear.
import io
import os
import Queue
import random
import sys
import threading
import time

import game3d
import profiling
import render
import sandbox_rig as box
from math3d import vector

report = open("report.txt", "w", 0)
dice = random.Random()
frames = 0
here = os.path.dirname(os.path.dirname(os.path.abspath(__file__)))


class Key(object):
    def __hash__(self):
        return hash(id(self))


def attempt(function, *arguments, **keywords):
    try:
        return function(*arguments, **keywords)
    except (EnvironmentError, TypeError, ValueError), error:
        return type(error)


def report_values(when):
    # Calls that fail are not recorded, and must not use up the record of the next call.
    print >> report, attempt(os.urandom, -1), attempt(time.strftime, 5), attempt(game3d.is_key_down, "A"), \
        attempt(game3d.is_key_on), time.strftime("%c", time.gmtime(0))
    print >> report, when, [
        random.random(), dice.random(), random.randint(0, 10**9), random.getrandbits(5), random.getrandbits(100),
        attempt(random.getrandbits, 0), os.urandom(16), os.urandom(0), id([]), attempt(hash, []), hash(Key()),
        game3d.is_key_down(65), game3d.is_key_on(20), time.time(), time.clock(), time.ctime(), time.asctime(),
        time.strftime("%c"), time.localtime(), time.gmtime(), time.gmtime(0), time.ctime(0),
        profiling.get_render_rate(), profiling.get_logic_rate()]


class Unit(object):
    def __init__(self):
        self.number = random.random()

    def fire(self):
        return "bang"

    def destroy(self):
        print >> report, "ends", self.number


class Tank(Unit):
    pass


def play_mod():
    before = dict(vars(Unit)), dict(vars(Tank))
    box.InjectObjectCleaner("init", "Unit")
    for path in "Unit.fire", "Tank.fire":
        box.InjectProtector("init", path, 3)
    entered = box.Enter()
    units = [kind() for kind in (Unit, Tank) * 20]
    print >> report, entered, len(units), Tank().fire()
    box.Exit()
    box.Clear()
    print >> report, Tank().fire(), before == (dict(vars(Unit)), dict(vars(Tank)))


def keep_busy():
    nothing = Queue.Queue()
    while True:
        random.random(), os.urandom(4), hash("busy")
        try:
            nothing.get(timeout=0.002)  # this queries the time
        except Queue.Empty:
            pass


def save_in_thread():
    with open("saved.txt", "a") as saved:
        saved.write(" aside")


def save_safely(text):
    with io.open("new.txt", "w") as new:
        new.write(text)
    os.rename("new.txt", os.path.join(here, "progress.txt"))


def use_files():
    others = threading.Thread(target=save_in_thread)
    others.start()
    others.join()
    for name in "./options.txt", os.path.join(here, "options.txt"), u"script/../options.txt", "shortcut.txt":
        for opener in open, io.open:
            with opener(name, "ab") as options:
                options.write("+")
            with opener(name, mode="rb") as options:
                print >> report, repr(options.read()), os.path.getsize(name), os.path.exists(name)
    for name in "progress.txt", "./first.txt":
        print >> report, name, os.path.exists(name), attempt(os.remove, name)
        if name == "progress.txt":
            save_safely(u"level 3")
            print >> report, io.open(file="progress.txt").read()
        else:
            open(name, "w").write("no longer the first time")


def work_in_copy():  # the recording must not contain what a forked copy does
    copy = os.fork()
    if not copy:
        random.random(), time.time(), open("options.txt").read()
        with open("progress.txt", "a") as progress:
            progress.write(" aside")
        sys.exit()
    print >> report, os.waitpid(copy, 0)[1], open("progress.txt").read()


for i in range(2):
    busy = threading.Thread(target=keep_busy)
    busy.daemon = True
    busy.start()
report_values("import")


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("collision.dll")
    report_values("init")
    with open("options.txt", mode="r+") as options:
        print >> report, repr(options.read())
        options.write(" and more")
    print >> report, attempt(open, "saved.txt"), attempt(open, colour="red")


def start():
    report_values("start")
    open("saved.txt", "w").write("level 2")
    use_files()
    render.logic = frame
    move_things()


# Physics and motion depend on the duration of frames, which is different in every run.
def move_things():
    import collision
    import world
    global ball, walker
    scene = world.scene()
    walker = scene.create_camera(True)
    world.set_active_scene(scene)
    ball = collision.col_object(collision.SPHERE, vector(1, 0, 0))
    ball.mass = 1
    scene.scene_col.add_object(ball)
    walker.move_to(vector(100, 0, 0), 0.01)


def frame():
    global frames
    frames += 1
    if frames <= 3:
        report_values(frames)
        play_mod()
        work_in_copy()
        print >> report, repr(open("options.txt").read()), open("saved.txt").read()
    if frames == 8:
        time.sleep(0.6)  # like a long load; it must not count as game time
    elif frames > 10:
        time.sleep(0.04)  # too slow for the frame rate, so some frames are skipped
    if frames < 30:  # the last frame is not replayed
        print >> report, repr(ball.position.y), repr(walker.position.x)
    if frames == 29:
        print "moved:", ball.position.y < -0.5, walker.position.x > 1
    if frames == 30:
        game3d.exit()
