import math

import math3d
import render
from math3d import vector

from init import find, label as write_name, look, on_ground, run, take, wait, write


def shapes():
    """The page's label, panel, decal, and flag, each with its name."""
    global crate
    hero.position = on_ground(-2.6, 0, 3.6)
    hero.rotate_y(2.9)
    sun.direction = vector(-0.7, -0.8, 0.8)
    crate = world.model("camp/crate.gim", scene)
    crate.scale = vector(0.45, 0.45, 0.45)
    crate.position = on_ground(0.65, 0.45, 3.6)
    run("plate = ")
    run("label = ")
    label.position = crate.position + vector(0, 1, 0)
    panel.position, panel.scale = crate.position + vector(0, 1, 0), (3, 1.5)
    panel.set_ui_color(panel.add_image_ui(0, 9, 24, 6, -12, 12, -1), 0xff202020)  # what the bar has lost
    run("mark = ")
    normal = scene.terrain.get_height(hero.position)[1]
    mark.rotation_matrix = math3d.matrix.make_orient(vector(1, 0, 0).cross(normal), normal)
    mark.position = hero.position + vector(0, 0.05, 0)
    run("flag = ")
    flag.position = on_ground(-2.1, 0, 3.8)
    look((-1, 3.3, -1.3), (-1, 0.95, 3.6), 50)
    names = [write_name(*name) for name in (
        ("label", 222, 414), ("decal", 315, 150), ("primitives", 385, 342), ("panel", 650, 324))]
    yield wait(0.5)
    yield take("marks.jpg", 640, 360)
    for name in names:
        name.removeFromParent()


def fog():
    """The hero in the explored part of the land."""
    for thing in plate, label, panel, mark, flag, crate:
        thing.destroy()
    write("common/shader/veil.kfx", "RS_ZTest = false;\n" + find("// common/shader/veil.kfx"))
    run("seen = ")
    veil.position = vector(0, -3, 0)
    for x, z in (-5, 7), (-3, 5.5), (-1.5, 4), (-0.5, 2), (0, 0), (0.5, -2):
        hero.position = on_ground(x, 0, z)
        uncover(hero.position)
    look((0, 14, -10), (-0.5, 0, 1.2), 45)
    yield wait(0.1)
    yield take("marks-fog.jpg", 640, 360)


PICTURES = shapes, fog
