# A floor in the sun.
from math3d import vector

GROUND = -1

# A name; the colours of the background, of the light all round and of the sun; and the way that the sun shines.
SKIES = [
    ("Afternoon", 0xff26303f, 0xff606878, 0xffe6d2ad, (0.45, -0.7, 0.55)),
    ("Sunset", 0xff4a2c34, 0xff584858, 0xffff9a58, (0.8, -0.3, 0.5)),
    ("Dusk", 0xff1e1c38, 0xff484870, 0xff9070a0, (0.85, -0.2, 0.5)),
    ("Moonlight", 0xff080c18, 0xff283048, 0xff6880b8, (-0.3, -0.8, -0.5)),
    ("Dawn", 0xff3c3448, 0xff585870, 0xffffc0a8, (-0.8, -0.3, -0.5)),
    ("Morning", 0xff46627e, 0xff687888, 0xfff0e8d0, (-0.5, -0.65, -0.55)),
    ("Noon", 0xff4a76a4, 0xff707c88, 0xfffffaf0, (0.15, -0.95, 0.25)),
    ("Overcast", 0xff50565c, 0xff989ca0, 0xff484848, (0, -1, 0.1)),
]

scene = sun = None


def build(stage):
    global scene, sun
    import world
    scene = stage
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    set_sky(*SKIES[0][1:])
    world.model("yard/floor.gim", scene).position = vector(0, GROUND, 0)


def set_sky(background, ambient, sunlight, direction):
    scene.background_color, scene.ambient_color = background, ambient
    sun.diffuse, sun.direction = sunlight, vector(*direction)
