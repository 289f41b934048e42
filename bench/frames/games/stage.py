"""Shared by the games. With this camera, one unit in the plane z = 0 is one pixel."""
import math

import game3d
import render
from math3d import vector

WIDTH, HEIGHT, FOV = 800, 600, 30
DISTANCE = HEIGHT / 2 / math.tan(math.radians(FOV / 2))


def load(argument):
    game3d.load_plugin("world.dll")


def make_scene():
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff000000, 0xff404040
    camera = scene.create_camera(True)
    camera.set_perspect(FOV, float(WIDTH) / HEIGHT, DISTANCE - 500, DISTANCE + 500)
    camera.position = vector(0, 0, -DISTANCE)
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    sun.diffuse, sun.direction = 0xffbfbfbf, vector(0, -0.6, 0.8)
    world.set_active_scene(scene)
    return scene


def grid(columns, rows, beyond=(0, 0, 0, 0)):
    """Returns the centers of the cells of a grid over the window, row by row. `beyond` adds columns and rows outside of
    the window: to the left, below, to the right, and above."""
    left, below, right, above = beyond
    for row in xrange(-below, rows + above):
        for column in xrange(-left, columns + right):
            yield ((column + 0.5) / columns - 0.5) * WIDTH, ((row + 0.5) / rows - 0.5) * HEIGHT


def place(name, scene, x, y, z):
    import world
    model = world.model(name, scene)
    model.position = vector(x, y, z)
    return model


def play(step=None):
    """Calls `step` in every frame, with the number of the frame."""
    game3d.show_render_info(False)
    game3d.set_scene_delta_time(1000.0 / 60)
    frames = [0]

    def logic():
        frames[0] += 1
        if step:
            step(frames[0])

    render.logic = logic
