# A robot carries a small crate round the yard. One number takes it from standing to walking to running, and it waves
# without breaking its stride. It leaves its round for wherever the player clicks.
import math
import time

import game3d
from math3d import vector

import magic
import ways
import yard

RADIUS = 3.7
GAITS = ("stand", "walk", "run")
SPEEDS = (0, 1.3, 3.2)  # units a second
ROUND = 24.0  # seconds from one rest to the next

robot = None
next_stride = None


def enter(scene):
    global robot
    import world
    robot = world.model("robot/robot.gim", scene)
    robot.receive_shadow = True
    parcel = world.model("yard/crate.gim", None)
    robot.bind("hand", parcel)
    parcel.scale = vector(0.13, 0.13, 0.13)
    parcel.position = vector(0, -0.19, 0)
    magic.enchant(robot)
    build_graph(robot.get_animator())
    go(3.0, time.time(), ROUND / 5)  # on the far side, and against the camera's way


def leave():
    if robot:
        game3d.cancel_delay_exec(next_stride)


def build_graph(animator):
    global gaits, waving, arm

    def source(clip):
        node = animator.CreateNode("Source")
        node.clipName = clip
        return node

    body = animator.CreateNode("Blend")
    body.SynchronizeChildren()
    gaits = [body.AddChild(source(gait)) for gait in GAITS]

    layers = animator.CreateNode("Layer")
    layers.AddChild(body).targetWeight = 1
    layers.smoothWeightsDuration = 0.25
    waving = source("wave")
    waving.SetExitTimeCallback(0.8, lower_arm)
    arm = layers.AddChild(waving)
    arm.SetBoneTreeWeight("hip", 0)
    arm.SetBoneTreeWeight("right arm", 1)
    animator.SetAnimationTree(layers)


def wave():
    if robot:
        waving.phase = 0
        arm.targetWeight = 1


def knock_over():
    """Its ragdoll takes over, and after a while it goes on its way."""
    global next_stride
    if not robot or robot.physics_enable:
        return
    game3d.cancel_delay_exec(next_stride)
    robot.physics_enable = True
    robot.apply_impulse(robot.rotation_matrix.forward * -55 + vector(0, 55, 0))
    next_stride = game3d.delay_exec(3500, get_up)


def get_up():
    robot.physics_enable = False
    walk_home()


def walk_to(goal, then=None):
    """Answers whether there is a way."""
    corners = goal and robot and not robot.physics_enable and ways.find(robot.position, goal)
    if corners:
        game3d.cancel_delay_exec(next_stride)
        follow(list(corners[1:]), time.time(), then or rest)
    return bool(corners)


def rest():
    global next_stride
    set_pace(0)
    next_stride = game3d.delay_exec(5000, walk_home)


def walk_home():
    angle = math.atan2(robot.position.x, -robot.position.z)
    go_round = lambda: go(angle, time.time(), ROUND / 5)
    if not walk_to(vector(RADIUS * math.sin(angle), yard.GROUND, -RADIUS * math.cos(angle)), go_round):
        go_round()


def follow(corners, before, then):
    global next_stride
    if not corners:
        return then()
    now, place = time.time(), robot.position
    seconds = min(abs(now - before), 0.1)
    step, way = set_pace(1.4) * seconds, vector(corners[0].x - place.x, 0, corners[0].z - place.z)
    if way.length <= step:
        corners.pop(0)
    else:
        way.normalize()
        ahead = robot.rotation_matrix.forward
        turn = math.atan2(ahead.z * way.x - ahead.x * way.z, ahead.dot(way))
        heading = math.atan2(ahead.x, ahead.z) + turn * min(12 * seconds, 1)
        robot.set_placement(ways.on_ground(place + way * step), vector(math.sin(heading), 0, math.cos(heading)), vector(0, 1, 0))
    next_stride = game3d.delay_exec(1, lambda: follow(corners, now, then))


def lower_arm():
    arm.targetWeight = 0


def set_pace(pace):
    """0 stands, 1 walks, 2 runs. Answers the speed that goes with it."""
    for index, gait in enumerate(gaits):
        gait.targetWeight = max(0, 1 - abs(pace - index))
    return sum(gait.targetWeight * speed for gait, speed in zip(gaits, SPEEDS))


def go(angle, then, age):
    global next_stride
    now = time.time()
    seconds = min(abs(now - then), 0.1)
    speed = set_pace(min(max(1 - 1.2 * math.cos(2 * math.pi * age / ROUND), 0), 2))
    angle -= speed * seconds / RADIUS
    x, z = math.sin(angle), -math.cos(angle)
    robot.set_placement(vector(RADIUS * x, yard.GROUND, RADIUS * z), vector(z, 0, -x), vector(0, 1, 0))
    next_stride = game3d.delay_exec(1, lambda: go(angle, now, age + seconds))
