import render
from math3d import vector

from init import look, on_ground, run, take, wait


def shadows():
    hero.position = on_ground(-1.6, 0, 4.7)
    hero.rotate_y(3)
    look((-0.9, 4.4, -2.6), (-1.6, 0.4, 5.4), 35)
    for model in scene.get_models():
        model.cast_shadow = (model.position - hero.position).length < 12
    sun.enable_shadow = False
    yield wait(1)
    yield take("lighting-shadows.jpg", 398, 300, "sun.enable_shadow = False")
    run("sun.enable_shadow")
    yield wait(0.2)
    yield take("lighting-shadows.jpg", 398, 300, "sun.enable_shadow = True")


def lamps():
    """Each type of light at night."""
    scene.ambient_color = 0xff182030
    sun.direction, sun.diffuse = vector(0.6, -1, 0.4), (130, 160, 230)
    look((-0.9, 4.4, -2.6), (-1.8, 0.3, 5.1), 35)
    yield wait(0.3)
    yield take("lighting-lamps.jpg", 264, 300, "directional")
    sun.enable = False
    lantern = world.light("lantern.xml", scene)
    lantern.position = on_ground(-2.7, 1.6, 4)
    yield wait(0.3)
    yield take("lighting-lamps.jpg", 264, 300, "point")
    lantern.destroy()
    torch = world.light("torch.xml", scene)
    torch.position, torch.direction = on_ground(-1.8, 4, 4.7), vector(0, -1, 0.01)
    yield wait(0.3)
    yield take("lighting-lamps.jpg", 264, 300, "spot")
    torch.destroy()


def lanterns():
    """The shadows of a light from a script and of one from a file, on a wall."""
    wall = world.model("camp/crate.gim", scene)
    wall.position, wall.scale, wall.receive_shadow = on_ground(1, 1.2, 4.2), vector(4, 2, 0.1), True
    wall.all_materials.set_texture("Tex0", render.texture("land/sand.dds"))
    hero.position = on_ground(0, 0, 3.1)
    look((-0.5, 1.7, -4.6), (0.75, 0.95, 4), 33)
    lantern = scene.create_light(world.LIGHT_TYPE_POINT)
    lantern.range, lantern.diffuse, lantern.enable_shadow = 9, (255, 204, 153), True
    for words in "scene.create_light(...)", 'world.light("lantern.xml", scene)':
        lantern.position = on_ground(-1.4, 0.75, 1)
        yield wait(0.3)
        yield take("lighting-lanterns.jpg", 398, 300, words)
        lantern.destroy()
        lantern = world.light("lantern.xml", scene)


PICTURES = shadows, lamps, lanterns
