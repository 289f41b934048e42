# A fire: flames and smoke are particle systems, and its sparks draw tubes behind them.
from math3d import vector

import yard

PLACE = vector(1.7, yard.GROUND, -1.9)


def kindle(scene):
    import world
    hearth = world.model("campfire/hearth.gim", scene)
    hearth.position = PLACE
    hearth.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
    world.sfx("campfire/fire.sfx", scene=scene).position = PLACE + vector(0, 0.15, 0)
