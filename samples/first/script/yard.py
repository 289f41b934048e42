# Crates on a floor, in the sun. A click lifts the crate under the mouse, and another puts it down.
import math

from math3d import vector

import dazzle

GROUND = -1
# x, z, half the edge, and the angle by which it is turned
CRATES = (0, 0, 1, 0.6), (2.4, 0.9, 0.5, 0.2), (-2.1, 1.6, 0.65, 1.1), (-1.2, -2.4, 0.35, 0.9)

scene = None


def build(stage):
    global scene
    import world
    scene = stage
    scene.background_color = 0xff26303f
    scene.ambient_color = 0xff606878
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    sun.direction = vector(0.45, -0.7, 0.55)
    sun.diffuse = 0xffe6d2ad

    world.model("yard/floor.gim", scene).position = vector(0, GROUND, 0)
    for x, z, size, angle in CRATES:
        crate = world.model("yard/crate.gim", scene)
        crate.set_placement(vector(x, GROUND + size, z), vector(math.sin(angle), 0, math.cos(angle)), vector(0, 1, 0))
        crate.scale = vector(size, size, size)
        crate.pickable = True


def lift_or_drop(x, y):
    crate = scene.pick(x, y)[0]
    if crate:
        place, rest = crate.position, GROUND + crate.scale.y
        falls = place.y > rest + 0.1
        crate.position = vector(place.x, rest if falls else rest + 0.8, place.z)
        if falls:
            dazzle.thud(scene)
