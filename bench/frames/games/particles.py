"""10,000 billboards that fall and fade, all of it on the processor."""
from math3d import vector

import stage

init = stage.load


def start():
    import world
    world.enable_gpu_particle(False)
    world.sfx("rain.sfx", scene=stage.make_scene()).position = vector(0, 50, 0)

    def step(frame):
        count = world.get_total_particle_num()
        assert frame < 5 or 9700 <= count <= 10300, "%d particles live" % count  # the first frames emit ahead

    stage.play(step)
