# A floor in the meadow, and the hours of the day.
from math3d import vector

GROUND = -1
HAZE = 0.80, 0.84, 0.86  # the colour of the sky's picture at the horizon

# A name; the colours that tint the sky, of the light all round and of the sun; and the way that the sun shines.
SKIES = [
    ("Afternoon", 0xffffffff, 0xff707a8a, 0xffe6d2ad, (0.45, -0.7, 0.55)),
    ("Sunset", 0xffff9c78, 0xff584858, 0xffff9a58, (0.8, -0.3, 0.5)),
    ("Dusk", 0xff5c5080, 0xff484870, 0xff9070a0, (0.85, -0.2, 0.5)),
    ("Moonlight", 0xff182038, 0xff283048, 0xff6880b8, (-0.3, -0.8, -0.5)),
    ("Dawn", 0xffc8a0a8, 0xff585870, 0xffffc0a8, (-0.8, -0.3, -0.5)),
    ("Morning", 0xffe8f0ff, 0xff687888, 0xfff0e8d0, (-0.5, -0.65, -0.55)),
    ("Noon", 0xfff4faff, 0xff707c88, 0xfffffaf0, (0.15, -0.95, 0.25)),
    ("Overcast", 0xffb0a498, 0xff989ca0, 0xff484848, (0, -1, 0.1)),
]

scene = sun = None


def build(stage):
    global scene, sun
    import world
    scene, sun = stage, stage.get_light("sun")
    scene.viewer_position = vector(0, 0, 0)  # the terrain comes in around it
    scene.vegetation_enable = True
    floor = world.model("yard/floor.gim", scene)
    floor.position, floor.receive_shadow = vector(0, GROUND, 0), True


def set_sky(tint, ambient, sunlight, direction):
    channels = [tint >> shift & 0xff for shift in 16, 8, 0]
    scene.get_sky_mtl().set_var("SkyboxTintColor", tuple(channel / 255.0 for channel in channels) + (1.0,))
    red, green, blue = (int(channel * share) for channel, share in zip(channels, HAZE))
    fog = scene.get_fog()
    scene.set_fog(fog[0], fog[1], 0xff000000 | red << 16 | green << 8 | blue, *fog[3:])
    scene.ambient_color = ambient
    sun.diffuse, sun.direction = sunlight, vector(*direction)
