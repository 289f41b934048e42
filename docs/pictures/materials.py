from math3d import vector

from init import look, on_ground, take, wait


def modes():
    """Each transparent mode, on a character with half its alpha, and on flowers whose texture has an alpha."""
    sun.direction = vector(-0.7, -0.8, 0.8)
    hero.position = on_ground(-2, 0, 3.6)
    hero.rotate_y(2.6)
    flowers = world.model("land/flowers.gim", scene)
    flowers.position, flowers.scale = on_ground(-0.95, 0, 3.2), vector(2.7, 2.7, 2.7)
    look((-1.1, 1.8, -1.6), (-1.4, 0.9, 3.6), 46)
    for mode, words in enumerate(("opaque", "transparent", "holes", "hides its back", "adds light", "holes, hides its back"), 1):
        for model in hero, flowers:
            model.all_materials.transparent_mode = mode
            model.alpha = 128
        yield wait(0.1)
        yield take("materials.jpg" if mode < 4 else "materials-more.jpg", 264, 230, "%d %s" % (mode, words))


PICTURES = modes,
