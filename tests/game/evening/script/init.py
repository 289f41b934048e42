# The sun moves over a terrain with a sky. Everything must stay lit, without flickering shadows, at any world position.
import math
import game3d
import playing
from math3d import vector

STEP = math.pi / (300 * 60)  # a day of ten minutes, at 60 frames a second
HOURS = 0.5, 1.0, 1.6, 2.2, 2.7


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def add(path, place, scale, casts=True):
    model = world.model(path, scene)
    model.position, model.scale = place, scale
    model.receive_shadow, model.cast_shadow = True, casts
    return model


def build_scene(home, *caster_info):
    global scene, sun
    scene = world.scene()
    scene.ambient_color = 0xff202020
    camera = scene.create_camera(True)
    camera.set_perspect(60, 1.6, 0.1, 900)
    camera.set_placement(home + vector(0, 3, -9), vector(0, -0.25, 1), vector(0, 1, 0))
    add("yard/floor.gim", home, vector(60, 1, 60), False)
    for index in range(16):
        add("yard/crate.gim", home + vector((index % 4 - 1.5) * 3.3, 1, index / 4 * 4 - 3), vector(0.3, 1, 0.3))
    # The camera cannot see the box from inside, but the light comes from outside.
    add("yard/crate.gim", home, vector(300, 300, 300), False)
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    sun.shadow_alpha, sun.enable_shadow = 1, True
    sun.set_shadow_caster_info(*caster_info)
    world.set_active_scene(scene)


def shine(angle):
    sun.direction = vector(math.cos(angle), -math.sin(angle), 0.35 * math.sin(angle))


def changes(before, after):
    """Counts the pixels that are clearly lighter or darker than before."""
    return len([1 for a, b in zip(before.pixels, after.pixels) if abs((a >> 8 & 255) - (b >> 8 & 255)) > 24])


def scenario():
    for away in 0, 700, 10000:
        for caster_info in (20, 26), (0, 0):
            build_scene(vector(away, 0, away / 2), *caster_info)
            found, lit = [], []
            for hour in HOURS:
                shine(hour)
                yield
                seen = yield playing.look()
                for frame in range(1, 7):
                    shine(hour + frame * STEP)
                    before, seen = seen, (yield playing.look())
                    found.append(changes(before, seen))
                lit.append(len([1 for pixel in seen.pixels if pixel >> 8 & 255 > 60]))
            print away, "m away, casters", caster_info, "lit:", lit, "changes from frame to frame:", sorted(found)
            assert min(lit) > 40000 and sorted(found)[len(found) / 2] < 6
            scene.destroy()
