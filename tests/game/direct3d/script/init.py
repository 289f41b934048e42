# Tests HLSL shaders of the game, the half-pixel offset of the UI, and the loss of the device.
import os
import struct

import device_rig
import game3d
import playing
import render
from math3d import vector2

for name in "world", "world2d", "zidaruz":
    game3d.load_plugin(name + ".dll")
import world2d
from zidaruz import cc


def init(argument):
    # Two rows of two pixels: white and black, black and white.
    header = struct.pack("<3B9x2H2B", 0, 0, 2, 2, 2, 24, 32)
    open("res/checks.tga", "wb").write(header + "\xff" * 3 + "\0" * 6 + "\xff" * 3)


def start():
    playing.play(scenario())


def put(canvas, effect, x):
    image = world2d.image2d(render.texture("checks.tga"))
    material = render.material(render.technique(render.TECH_TYPE_EFFECT, effect, "TShader"))
    material.transparent_mode = 1
    image.set_mtl(material)
    canvas.add_object(image)
    image.position = vector2(x, 4)
    return image


def print_pixels(moment):
    seen = yield playing.look()
    print moment, seen.width, "pixels across:", seen.count(0xffff00), "yellow,", seen.count(0xffffff), "white"


def scenario():
    print "Device", game3d.get_render_device(), render.get_adapter_info()[5]
    canvas = world2d.canvas()
    images = [put(canvas, "own.kfx", 4)]
    scene, sprite = cc.Scene.create(), cc.Sprite.create("checks.tga")
    sprite.setPosition(20, 10)
    scene.addChild(sprite)
    cc.Director.getInstance().replaceScene(scene)
    yield
    yield print_pixels("At first")
    files = [name for folder, _, names in os.walk("res/effect_cache") if "own" in folder for name in names]
    print "Cached:", [name[-5:] for name in files], "by a translator:", device_rig.count_translations() > 0

    restored = playing.Wait()
    render.on_device_restored = restored
    device_rig.lose(3, 1)
    yield restored
    yield print_pixels("After a loss")

    game3d.set_window_size(64, 32, 32, game3d.WINDOW_TYPE_NORMAL)
    canvas.view_region_size, canvas.view_region_center = vector2(64, 32), vector2(32, 16)
    yield
    yield print_pixels("After a change of size")

    images.append(put(canvas, "broken.kfx", 10))
    yield playing.look()
    before = device_rig.count_translations()
    yield playing.look()
    print "The broken shader was tried", device_rig.count_translations() - before, "more times"

    open("res/broken.ps", "w").write("float4 Paint() : COLOR { return float4(0, 0, 1, 1); }")
    render.enable_technique_cache(False)
    canvas.remove_object(images.pop())
    yield playing.look()  # the drawn frame also releases it
    images.append(put(canvas, "broken.kfx", 10))
    print "Mended, and read again once nobody used it:", (yield playing.look()).count(0x0000ff), "blue"
