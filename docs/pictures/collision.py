import shutil
from array import array
from struct import unpack

import collision
from math3d import vector

from init import find, look, on_ground, run, take, wait, write


def ragdoll():
    """The hero falls."""
    hero.position = on_ground(-2, 0, 4.6)
    hero.rotate_y(1.4)
    sun.direction = vector(-0.7, -0.8, 0.8)
    hero.physics_enable = True
    hero.apply_impulse(vector(30, 5, 0))
    passed = 0
    for seconds in 0.2, 0.4, 1:
        yield wait(seconds - passed)
        passed = seconds
        middle = hero.get_bone_matrix("hip", world.SPACE_TYPE_WORLD).translation.x
        look((middle, 1.8, -0.6), (middle, 0.75, 4.6), 44)
        yield take("collision-ragdoll.jpg", 264, 300, "%.1f s" % seconds)


def make(name, source, size, height=0, physics=""):
    """Writes a model for the page's cart, with the mesh of one from the sample, which it moves down and scales."""
    with open("res/camp/%s.mesh" % source, "rb") as file:
        mesh = file.read()
    end = 36 + 12 * unpack("<I", mesh[16:20])[0]
    places = array("f", mesh[36:end])
    for index, place in enumerate(places):
        places[index] = (place - (height if index % 3 == 1 else 0)) * size[index % 3]
    write("cart/%s.mesh" % name, mesh[:36] + places.tostring() + mesh[end:])
    write("cart/%s.gim" % name, '<Kivo><SubMesh><Sub Name="body" MtlIdx="0"/></SubMesh>%s</Kivo>' % physics)
    shutil.copy("res/camp/%s.mtg" % source, "res/cart/%s.mtg" % name)


def vehicle():
    """The page's cart carries the hero."""
    make("cart", "crate", (0.42, 0.07, 0.6), physics=find("ChasisBodys"))
    make("wheel", "log", (0.05, 0.7, 0.7), 0.2)
    hero.physics_enable = False
    hero.play_animation("stand")
    run("car, cart = ")
    put_back(on_ground(-1.6, 0.5, 4.6))
    yield wait(1.3)
    show_cart()
    up, ahead = [axis * cart.rotation_matrix for axis in (vector(0, 1, 0), vector(0, 0, -1))]
    hero.set_placement(cart.position + up * 0.07, ahead, up)
    look((2.4, 1.7, 0.6), (-0.95, 0.9, 2.8), 52)
    yield take("collision-vehicle.jpg", 640, 360)


PICTURES = ragdoll, vehicle
