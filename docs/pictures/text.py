import render
from math3d import vector

from init import look, on_ground, run, take, wait


def score():
    """The page's score beside a campfire at night, in the default font and in that of the page."""
    hero.position = on_ground(-1.5, 0, 5.4)
    hero.rotate_y(3.6)
    scene.ambient_color, sun.diffuse = 0xff202838, (70, 90, 130)
    fire = on_ground(-2.9, 0, 5.8)
    world.sfx("camp/fire.sfx", scene=scene).position = fire
    glow = scene.create_light(world.LIGHT_TYPE_POINT)
    glow.position, glow.range, glow.diffuse = fire + vector(0.2, 1.2, -0.6), 7, (255, 190, 120)
    look((-2.2, 2.2, 0.4), (-2.3, 0.75, 5.4), 54)
    run("score = ")
    score.set_coord((212, 190))
    yield wait(2)
    yield take("text.jpg", 398, 240, "the default font")
    run("title_font = ")
    yield take("text.jpg", 398, 240, 'score.set_font("title")')


PICTURES = score,
