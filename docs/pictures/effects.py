import re

import render
from math3d import vector

from init import find, label, look, on_ground, take, wait, write

AHEAD, UP = vector(0, -0.4, 0.9165), vector(0, 0.9165, 0.4)  # of the camera in enter_dark


def change(example, **fields):
    for field, value in fields.items():
        example = re.sub(r'\s%s="[^"]*"' % field, "", example).replace("<ParticleSystem", '<ParticleSystem %s="%s"' % (field, value))
    return example


def weather():
    """The rain, the snow, and the smoke of the page."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(2.9)
    look((-0.6, 2, -3.4), (-2.25, 1, 5.6), 42)
    sun.diffuse = 110, 120, 135
    fire = world.sfx("camp/fire.sfx", scene=scene)
    fire.position = on_ground(-2.9, 0, 5.8)
    for name, place in ("rain", camera.position + vector(0, 7, 0)), ("snow", camera.position), ("smoke", fire.position):
        effect = world.sfx(name + ".sfx", scene=scene)
        effect.position = place
        fire.visible = name != "smoke"
        yield wait(2.5)
        yield take("effects-weather.jpg", 264, 300, name + ".sfx")
        effect.destroy()


def enter_dark():
    dark = world.scene()
    dark.background_color, dark.ambient_color = 0xff182030, 0xffffffff
    eye = dark.create_camera(True)
    eye.set_perspect(17.06, 4 / 3.0, 1, 100)  # 100 pixels in a meter
    eye.set_placement(AHEAD * -20, AHEAD, UP)
    world.set_active_scene(dark)
    return dark


def show(dark, name, columns, effects):
    """Shows the effects in two rows."""
    shown, width = [], 800 / columns
    for index, (words, example) in enumerate(effects):
        row, column = divmod(index, columns)
        file = "%s%d.sfx" % (name, index)
        write(file, example)
        effect = world.sfx(file, scene=dark)
        effect.position = vector(width * (column + 0.5) / 100 - 4, 0, 0) + UP * (0.7 - 1.5 * row)
        effect.rotate_y(0.8)
        shown.append(label(words, width * column + 8, 308 - 150 * row))
    yield wait(2)
    yield take(name, 800, 300)
    for words in shown:
        words.removeFromParent()


def emission():
    """Sparks from each shape. They are made of the page's smoke."""
    sparks = change(find("smoke.sfx"), FxLifeSpan=9, ParticlesPerSecond=300, Texture="camp/glow.png", BlendMode=2, MinRadius=0.035,
                    MaxRadius=0.035, MinSpriteLifespan=0.8, MaxSpriteLifespan=0.8, EmissionHight=0.35, RefThickerLen=0.35)
    for smoky, fiery in ('"0.2"', '"0.35"'), ('"3"', '"1"'), ("60,60,60", "255,200,110"), ("150,150,150", "255,60,20"):
        sparks = sparks.replace(smoky, fiery)
    shapes = ((0, "sphere", 0.2), (1, "point", 0.8), (2, "ring", 0.2), (3, "cone", 0.8), (4, "cylinder", 0.5),
              (5, "cylinder outwards", 0.5), (6, "fan", 0.8), (8, "box", 0.2))
    yield show(enter_dark(), "effects-emission.jpg", 4, [
        ("%d %s" % (kind, words), change(sparks, EmissionType=kind, MinSpriteVelocity=speed, MaxSpriteVelocity=speed))
        for kind, words, speed in shapes])


def mixing():
    """Each blend mode in front of a bright wall and of the dark."""
    dark = enter_dark()
    for row in 0, 1:
        wall = world.model("camp/crate.gim", dark)
        wall.position, wall.scale = AHEAD * 3 + UP * (1.1 - 1.5 * row), vector(9, 0.4, 0.01)
        wall.all_materials.set_texture("Tex0", render.texture("land/sand.dds"))
    sprite = """<FxGroup EndLessPlay="true">
  <Sprite Texture="camp/puff.png" BlendMode="%d" Radius="0.7" FxLifeSpan="1">
    <ColorFrame><Frame Time="0" Value="255,90,45,15"/></ColorFrame>
  </Sprite>
</FxGroup>"""
    modes = (0, "by alpha"), (8, "twice as bright"), (6, "four times"), (2, "added"), (7, "twice as bright"), (5, "four times")
    yield show(dark, "effects-mixing.jpg", 3, [("%d %s" % mode, sprite % mode[0]) for mode in modes])


PICTURES = weather, emission, mixing
