import struct
import sys

import game3d
import world
from math3d import vector


class Lamp(world.light):
    def __del__(self):
        print "the lamp has gone"


def start():
    scene = world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    lamp = Lamp(world.LIGHT_TYPE_POINT, scene)
    lamp.colour = "green"
    lamp.move_to(vector(10, 0, 0), 0.1, arrived, "home")


def arrived(lamp, place):
    print "the %s lamp is %s at %.1f" % (lamp.colour, place, lamp.position.x)
    sys.exit()
