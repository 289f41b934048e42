# 3. The camera. It follows the hero with a short delay and looks over his head.
import math

import render
from game3d import is_key_down
from math3d import vector

import hero
import valley

LEFT, UP, RIGHT, DOWN = 37, 38, 39, 40  # key codes, as in game.on_key_msg
MIN_TILT, MAX_TILT = 0.02, 1.2  # limits of `tilt`, in radians
MIN_DISTANCE, MAX_DISTANCE = 3.5, 16  # limits of `distance`, in meters

camera = None
target = None
turn, tilt, distance = 0.0, 0.19, 6.5
current_distance = distance  # follows `distance` smoothly
spin, rise = 0.0, 0.0  # the arrow keys, smoothed: -1 to 1, positive to turn right and to move the camera up


def enter(scene):
    global camera, target
    camera = scene.create_camera(True)
    camera.set_perspect(48, camera.aspect, 0.8, 400)
    target = hero.hero.position
    step(0)


def step(seconds):
    global target, turn, tilt, current_distance, spin, rise
    blend = min(10 * seconds, 1)
    spin += (is_key_down(RIGHT) - is_key_down(LEFT) - spin) * blend
    rise += (is_key_down(UP) - is_key_down(DOWN) - rise) * blend
    turn += 1.6 * spin * seconds
    tilt = max(MIN_TILT, min(tilt + 0.8 * rise * seconds, MAX_TILT))
    current_distance += (distance - current_distance) * blend
    target += (hero.hero.position - target) * min(5 * seconds, 1)
    ahead = vector(math.sin(turn) * math.cos(tilt), -math.sin(tilt), math.cos(turn) * math.cos(tilt))
    position = target + vector(0, 1.7, 0) - ahead * current_distance
    position.y = max(position.y, valley.on_ground(position).y + 0.6)
    camera.set_placement(position, ahead, vector(0, 1, 0))
    # Keep the hero in focus. Without this, the focus jumps to whatever is in the middle of the window.
    render.get_post_process_material("dof", 0).set_var("FocusDistance", current_distance)
    # Fade out models that hide the hero, if they are in the scene's group "autohide".
    valley.scene.hide_models(target + vector(0, 1, 0), 0.4, 0.9, 60)


def resize(width, height):
    if camera:
        camera.aspect = float(width) / height


def zoom(steps):
    global distance
    distance = max(MIN_DISTANCE, min(distance * 0.9 ** steps, MAX_DISTANCE))
