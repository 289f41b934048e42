"""10,000 billboards that fall and fade, simulated on the CPU."""
from math3d import vector

import stage

init = stage.load


def start():
    import world
    world.enable_gpu_particle(False)
    world.sfx("rain.sfx", scene=stage.make_scene()).position = vector(0, 50, 0)

    def step(frame):
        count = world.get_total_particle_num()
        # The first frames emit particles in advance.
        assert frame < 5 or 9700 <= count <= 10300, "%d particles live" % count

    stage.play(step)
