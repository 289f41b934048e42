import subprocess

import render
from math3d import vector

from init import find, look, on_ground, run, take, wait, write


def glass():
    """The pane of the page in front of the hero, and the fire beside it."""
    write("../shaders/glass.ps", find("// glass.ps"))
    write("shader/glass.kfx", find("// glass.kfx"))
    subprocess.check_call(["../../../tools/make-shaders", "shaders", "res/shader"])
    hero.position = on_ground(-1.2, 0, 4.6)
    hero.rotate_y(2.9)
    look((-2, 1.5, -0.6), (-2.2, 0.75, 4.6), 36)
    world.sfx("camp/fire.sfx", scene=scene).position = on_ground(-2.9, 0, 5.8)
    run("pane = ")
    pane.position = on_ground(-1.15, 0.75, 3.6)
    yield wait(2)
    yield take("shaders.jpg", 640, 360)


PICTURES = glass,
