# Effects for the camera: a drifting lamp flares in its lens, and a falling crate shakes it.
import render
from math3d import vector


def light_lamp(scene):
    import world
    render.set_post_process_active("lens_flare", True, 0)  # the other switch is the effect's
    world.sfx("dazzle/lamp.sfx", scene=scene).position = vector(0, 1.7, 0)


def thud(scene):
    import world
    world.sfx("dazzle/thud.sfx", scene=scene).register_event(world.sfx.destroy)
