# Music, and a bee that circles the listener's head.
import math

import audio
import game3d
from math3d import vector

SECONDS_A_ROUND = 7.0
STEP = 30  # ms

bee = None
next_step = None


def begin():
    global bee
    audio.load_events("sounds/yard.fev")
    audio.play_cue("yard")
    audio.set_3d_listener(vector(0, 0, 0), vector(0, 0, 1), vector(0, 1, 0))
    bee = audio.event("yard/air/bee")
    fly(0.0)
    bee.start()


def fly(angle):
    """On an oval, so that it comes close and goes away; its speed shifts its pitch."""
    global next_step
    turn = 2 * math.pi / SECONDS_A_ROUND
    sin, cos = math.sin(angle), math.cos(angle)
    bee.set_3d_setting(vector(1.5 * sin, 0, 5 * cos), vector(1.5 * cos, 0, -5 * sin) * turn)
    next_step = game3d.delay_exec(STEP, lambda: fly(angle + turn * STEP / 1000))


def mute_or_play():
    audio.set_mute(not audio.is_mute())


def end():
    if next_step:
        game3d.cancel_delay_exec(next_step)
