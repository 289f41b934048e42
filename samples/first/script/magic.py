# The robot swings a wand that leaves a trail, and a flock of birds keeps above it.
from math3d import vector

INHERIT_POSITION = 1


def enchant(robot):
    import world
    spell, flock = world.sfx("magic/spell.sfx"), world.sfx("magic/flock.sfx")
    robot.bind_bone("right arm", spell)
    spell.position = vector(0, -0.52, 0)
    robot.bind_bone("hip", flock, None, INHERIT_POSITION)
    flock.position = vector(0, 2, 0)
