# A robot carries a small crate round the yard, and waves now and then without breaking its stride.
import math

import game3d
from math3d import vector

import yard

RADIUS = 3.7
PACE = 1.3  # units a second
STEPS_BETWEEN_WAVES = 9

robot = None
next_stride = None
steps = 0


def enter(scene):
    global robot
    import world
    robot = world.model("robot/robot.gim", scene)
    parcel = world.model("yard/crate.gim", None)
    robot.bind("hand", parcel)
    parcel.scale = vector(0.13, 0.13, 0.13)
    parcel.position = vector(0, -0.19, 0)
    robot.play_animation("walk")
    robot.register_action_key_event("step", on_step)
    walk(robot, 3.0)  # on the far side, and against the camera's way


def leave():
    if robot:
        robot.clear_events()
        game3d.cancel_delay_exec(next_stride)


def walk(robot, angle):
    global next_stride
    x, z = math.sin(angle), -math.cos(angle)
    robot.set_placement(vector(RADIUS * x, yard.GROUND, RADIUS * z), vector(z, 0, -x), vector(0, 1, 0))
    before = robot.anim_time

    def go_on():
        seconds = (robot.anim_time - before) % robot.get_anim_length("walk") / 1000
        walk(robot, angle - PACE * seconds / RADIUS)
    next_stride = game3d.delay_exec(1, go_on)


def on_step(robot, animation, key):
    global steps
    steps += 1
    if steps % STEPS_BETWEEN_WAVES == 2:
        # animation, priority, weight, start time, and the member that it follows
        robot.play_anim_group([("walk", 0, 1, -1, -1), ("wave", 1, 1, 0, -1)])
