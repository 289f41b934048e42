# 3. The camera. It follows the hero with a short delay and looks over his head.
import math

import render
from game3d import is_key_down
from math3d import vector

import hero
import valley

LEFT, UP, RIGHT, DOWN = 37, 38, 39, 40  # key codes, as in game.on_key_msg
LOWEST, HIGHEST = 0.02, 1.2  # limits of `tilt`, in radians
NEAREST, FARTHEST = 3.5, 16  # limits of `distance`, in meters

camera = None
target = None
turn, tilt, distance = 0.0, 0.19, 6.5
away = distance  # the current distance, which follows `distance` smoothly
spin, rise = 0.0, 0.0  # the arrow keys, smoothed: -1 to 1, positive to turn right and to move the camera up


def enter(scene):
    global camera, target
    camera = scene.create_camera(True)
    camera.set_perspect(48, camera.aspect, 0.8, 400)
    target = hero.hero.position
    step(0)


def step(seconds):
    global target, turn, tilt, away, spin, rise
    soon = min(10 * seconds, 1)
    spin += (is_key_down(RIGHT) - is_key_down(LEFT) - spin) * soon
    rise += (is_key_down(UP) - is_key_down(DOWN) - rise) * soon
    turn += 1.6 * spin * seconds
    tilt = max(LOWEST, min(tilt + 0.8 * rise * seconds, HIGHEST))
    away += (distance - away) * soon
    target += (hero.hero.position - target) * min(5 * seconds, 1)
    ahead = vector(math.sin(turn) * math.cos(tilt), -math.sin(tilt), math.cos(turn) * math.cos(tilt))
    place = target + vector(0, 1.7, 0) - ahead * away
    place.y = max(place.y, valley.on_ground(place).y + 0.6)
    camera.set_placement(place, ahead, vector(0, 1, 0))
    # Keep the hero in focus. Without this, the focus jumps to whatever is in the middle of the window.
    render.get_post_process_material("dof", 0).set_var("FocusDistance", away)
    # Fade out models that hide the hero, if they are in the scene's group "autohide".
    valley.scene.hide_models(target + vector(0, 1, 0), 0.4, 0.9, 60)


def fit(width, height):
    if camera:
        camera.aspect = float(width) / height


def zoom(steps):
    global distance
    distance = max(NEAREST, min(distance * 0.9 ** steps, FARTHEST))
