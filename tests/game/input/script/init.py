import game3d
import render

import player


def init(argument):
    pass


def start():
    game3d.activate_gesture(game3d.GT_Sweep, on_sweep)
    game3d.activate_gesture(game3d.GT_Taps, on_taps)
    render.logic = player.take_turn


def on_sweep():
    print "swept", [game3d.get_gesture_property(game3d.GT_Sweep, name) for name in "start", "end", "direction"]


def on_taps():
    print "tapped", [game3d.get_gesture_property(game3d.GT_Taps, name) for name in "taps", "point"]
