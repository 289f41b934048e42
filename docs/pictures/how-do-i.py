import re

import game3d
import playing
import render
from math3d import matrix, vector

from init import find, look, on_ground, run, take, wait


def edges():
    """Pixels of the hero's head at four times their size, without and with smooth edges."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(2.9)
    look((-1.2, 1.7, -0.6), (-1.6, 1.1, 4.6), 50)
    for samples in 0, 4:
        game3d.set_window_size(800, 600, 32, game3d.WINDOW_TYPE_NORMAL, samples, True)
        yield
        yield
        copied = playing.Wait()
        render.save_screen_to_texture(render.texture.create_empty(800, 600, render.PIXEL_FMT_A8R8G8B8), copied)
        texture, = yield copied
        sprite = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(texture))
        sprite.getTexture().setAliasTexParameters()
        sprite.setScale(4)
        sprite.setPosition(400, 120)
        ui.addChild(sprite)
        yield take("how-do-i-edges.png", 398, 240, 'MultiSample="%d"' % samples)
        sprite.removeFromParent()


def portrait():
    """The page's studio with the hero in place of the crate, and its texture in a dialog."""
    global into_photo
    run("studio = ")
    into_photo = render.create_render_target_surface(photo, 128, 128, render.PIXEL_FMT_A8R8G8B8, render.PIXEL_FMT_D24S8, 4)
    studio.get_models()[0].destroy()
    world.model("hero/hero.gim", studio).rotate_y(2.8)
    studio.ambient_color = 0xff808080
    light = studio.create_light(world.LIGHT_TYPE_DIRECTION)
    light.direction, light.diffuse = vector(0.7, -0.6, 1), (190, 180, 160)
    studio.active_camera.set_perspect(20, 1, 0.1, 100)
    studio.active_camera.set_placement(vector(0, 1.38, -2), vector(0, 0, 1), vector(0, 1, 0))
    hero.position = on_ground(-1, 0, 15)
    look((-2.2, 1.9, 6.5), (-2.9, 0.15, 13), 46)
    panel = ccui.ImageView.create("menu/panel.png")
    panel.setScale9Enabled(True)
    panel.setContentSize(cc.Size(600, 148))
    panel.setPosition(400, 214)
    ui.addChild(panel)
    face = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(photo))
    face.setFlippedY(True)
    face.setPosition(174, 214)
    ui.addChild(face)
    for text, size, y in ("Ann", 20, 260), ("Have you seen my sheep?\nThey were at the lake this morning.", 16, 215):
        words = cc.Label.createWithTTF(text, "DejaVu Sans", size)
        words.setAnchorPoint(cc.Vec2(0, 0.5))
        words.setPosition(260, y)
        ui.addChild(words)
    yield wait(1)
    yield take("how-do-i-portrait.jpg", 640, 360)


def make_blue(model):
    """Swaps red and blue where the model is red."""
    dyes, blue = render.texture("camp/dyes.dds"), render.texture.create_empty(128, 32, render.PIXEL_FMT_A8R8G8B8)
    pixels = blue.get_data()
    for index, color in enumerate(dyes.get_data(True)):
        red, green = color >> 16 & 255, color >> 8 & 255
        pixels[index] = color & 0xff00ff00 | (color & 255) << 16 | red if red > 3 * green else color
    blue.flush_data(pixels)
    model.all_materials.set_texture("Tex0", blue)


def split():
    """Two players who run towards each other, and the view of each."""
    ui.removeAllChildren()
    other = world.model("hero/hero.gim", scene)
    make_blue(other)
    hero.position, other.position = on_ground(-1.7, 0, 9), on_ground(-1, 0, 15)
    with open("../../../docs/world-scripts.md") as page:
        example, = re.findall(r"(?ms)^```python\n(left_camera.*?)^```", page.read())
    exec example in globals()
    for view, player, goal in (left_camera, hero, other), (right_camera, other, hero):
        ahead = goal.position - player.position
        ahead = vector(ahead.x, 0, ahead.z)
        ahead.normalize()
        player.rotation_matrix = matrix.make_orient(ahead, vector(0, 1, 0))
        player.play_animation("run")
        view.set_perspect(50, 1, 0.1, 400)
        right = vector(ahead.z, 0, -ahead.x)
        eye = player.position - ahead * 4 + right + vector(0, 1.9, 0)
        view.set_placement(eye, ahead - right * 0.18 - vector(0, 0.17, 0), vector(0, 1, 0))
    split_screen()
    yield wait(0.5)
    yield take("how-do-i-split.jpg", 800, 320)


def title():
    """The title screen of the first game."""
    import init
    init.level = 0
    with open("../../../docs/first-game.md") as page:
        play, = re.findall(r"(?ms)^```python\n(import math.*?)^```", page.read())
    first = {}
    exec play in first
    exec find("def show_menu") in first
    first["angle"] = 2.9
    first["turn_camera"]()
    first["check_level"]()
    yield wait(2)
    yield take("how-do-i-title.jpg", 800, 600)


PICTURES = edges, portrait, split, title
