import render
from math3d import vector

from init import look, on_ground, run, take, wait

SIZE = 16  # of the color table


def make_table():
    """Returns a color table for the autumn: green becomes orange."""
    table = render.texture.create_empty(SIZE, SIZE * SIZE, render.PIXEL_FMT_A8R8G8B8)
    pixels = table.get_data()
    for index in range(SIZE ** 3):
        red, green, blue = [index / SIZE ** power % SIZE * 255 / (SIZE - 1) for power in range(3)]
        leaf = max(0, green - blue)
        pixels[index] = 0xff000000 + (min(red + leaf / 2, 255) << 16) + (green - leaf * 2 / 5 << 8) + blue
    table.flush_data(pixels)
    return table


def show(stage, name, **settings):
    """Shows a single stage. The name of a setting ends with the number of its command."""
    for channel in 0, 1:
        render.set_post_process_active(stage, True, channel)
    for setting, value in settings.items():
        material = render.get_post_process_material(stage, int(setting[-1]))
        (material.set_texture if hasattr(value, "get_data") else material.set_var)(setting[:-1], value)
    yield take(name, 264, 230, stage)
    render.set_post_process_active(stage, False, 0)


def stages():
    """The same scene without post-processing, and with each common stage."""
    scene.ambient_color = 0xff606878
    sun.direction, sun.diffuse = vector(-0.5, -0.8, 0.8), (170, 170, 190)
    hero.position = on_ground(-1.5, 0, 3.6)
    hero.rotate_y(2.8)
    world.sfx("camp/fire.sfx", scene=scene).position = on_ground(-2.9, 0, 5.8)
    look((-1.2, 1.8, -1.6), (-1.9, 0.9, 4.6), 38)
    yield wait(2)
    first, second = "post-processing-light.jpg", "post-processing-blur.jpg"
    yield take(first, 264, 230, "off")
    run('render.set_post_process_active("bloom"')
    yield show("bloom", first, Threshold0=0.5, Intensity6=2.0)
    yield show("lens_dirt", first, _Threshold0=0.5, _Dirtiness4=1.5)
    yield show("dof", second, FocusDistance0=5.3, BlurRadius0=4.0)
    yield show("gaussian_blur", second)
    yield show("color_grading", second, texture_lut0=make_table())


PICTURES = stages,
