# Logs the frame in which each loaded resource arrives. Each takes a random number, so a wrong frame changes everything
# after it. This replay does not wait for the clock, and is therefore far ahead of the loader.
import random

import game3d
import render
from math3d import vector

FILES = ["cart/cart.gim", "robot/robot.gim", "magic/bird.gim", "magic/wand.gim", "meadow/fir.gim", "meadow/lamp.gim",
         "magic/spell.sfx", "magic/flock.sfx", "none.gim"]

report = open("report.txt", "w", 0)
frames = 0
waiting = 0
is_over = False
bodies = []


def init(argument):
    for plugin in "world", "detour", "collision":
        game3d.load_plugin(plugin + ".dll")


def start():
    global collision, scene, world
    import collision
    import world
    scene = world.scene("meadow/meadow.scn")
    scene.create_camera(True)
    world.set_active_scene(scene)
    render.logic = step


def request(path):
    global waiting
    waiting += 1
    create = world.create_sfx_async if path.endswith(".sfx") else world.create_model_async
    create(path, arrive, path)


def arrive(thing, path, task):
    global waiting
    waiting -= 1
    print >> report, frames, path, thing is not None, random.random()
    if thing:
        scene.add_object(thing)
        drop(thing)


def drop(thing):
    body = collision.col_object(collision.SPHERE, vector(0.5, 0, 0))
    body.mass = 1
    body.position = vector(random.uniform(-3, 3), 40, random.uniform(-3, 3))
    scene.scene_col.add_object(body)
    bodies.append((thing, body))


def step():
    global frames, is_over
    if is_over:
        return game3d.exit()  # the last frame is not replayed
    frames += 1
    if frames % 3 == 0 and frames < 100:
        request(FILES[frames / 3 % len(FILES)])
    scene.viewer_position = vector(frames * 7 % 500, 0, frames * 3 % 400)  # so that terrain is loaded and released
    print >> report, frames, repr(scene.get_progress()), scene.get_model_count(), random.random(), \
        [repr(body.position.y) for thing, body in bodies]
    is_over = frames >= 200 and not waiting
    if is_over:
        print "arrived:", len(bodies)
