# A floor in the sun.
from math3d import vector

GROUND = -1

scene = None


def build(stage):
    global scene
    import world
    scene = stage
    scene.background_color = 0xff26303f
    scene.ambient_color = 0xff606878
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    sun.direction = vector(0.45, -0.7, 0.55)
    sun.diffuse = 0xffe6d2ad

    world.model("yard/floor.gim", scene).position = vector(0, GROUND, 0)
