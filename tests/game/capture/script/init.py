# -*- coding: utf-8 -*-
import array
import thread

import game3d
import playing
import render
from playing import Wait, look, save, show

MAIN = thread.get_ident()
waits = []


def wait():
    waits.append(Wait())
    return waits[-1]


def part(name, width, height, *region):
    done = wait()
    assert render.save_screen_to_file_ex(name, width, height, *region + (render.IFF_PNG, True, done))
    return done


def files():
    for kind in "bmp", "jpg", "png", "tga", "dds":
        yield save("pictures/whole." + kind)
    yield part("top_left.png", 48, 32, 0, 0, .5, .5)
    yield part("bottom_right.png", 12, 8, .5, .5, .5, .5)
    yield part("over_the_edge.png", 24, 16, -.25, -.25, .5, .5)
    yield part("no_region.png", 5, 5, 0, 0, 0, .5)
    render.save_screen_to_file("pictures\\unheard.tga", render.IFF_TGA, True)

    yield part("outside.png", 8, 8, 2, 2, 1, 1)
    yield part("nan.png", 8, 8, float("nan"), 0, float("nan"), 1)
    for side in 0, -1, 2 ** 31 - 1:
        yield part("side%d.png" % side, side, side, 0, 0, 1, 1)
    render.save_screen_to_file("kivo.xml/below.png", render.IFF_PNG, True, wait())
    render.save_screen_to_file("unknown", 99, True, wait())
    yield waits[-1]
    show("render.save_screen_to_file('now.png', render.IFF_PNG)")


def arrays():
    for code in "IL":
        items = array.array(code, [7]) * 25
        render.save_screen_to_array(items, 6, 4, wait())
        yield waits[-1]
        print code, " ".join("%08x" % items[index] for index in (0, 7, 22, 23, 24))

    threads = []
    render.save_screen_to_array(array.array("I", [0]), 1, 1, lambda: threads.append(thread.get_ident() == MAIN))
    render.save_screen_to_array(items, 5, 5, wait())
    del items[3:]
    yield waits[-1]
    print "on the main thread:", threads
    for arguments in "items, 2, 2", "items, 0, 1", "items, -1, -1", "items, 2 ** 31 - 1, 2 ** 31 - 1", "[0], 1, 1":
        show("render.save_screen_to_array(%s, None)" % arguments)


def textures():
    whole, small = [render.texture.create_empty(*size + (render.PIXEL_FMT_A8R8G8B8,)) for size in (96, 64), (12, 8)]
    frames = []
    render.save_screen_to_texture(whole, lambda texture: frames.append(texture))
    render.save_screen_to_texture(small, wait())
    heard, = yield waits[-1]
    print "oldest first:", frames == [whole], heard is small
    for texture in whole, small:
        width, height = texture.size
        pixels = texture.get_data(True)
        # The device may swap red and blue, so only check green.
        print "green:", [pixels[height * y / 8 * width + width * x / 12] >> 8 & 255 for x, y in (1, 1), (10, 6), (10, 1)]

    depths, colors = [render.texture.create_empty(12, 8, kind, True)
                      for kind in (render.PIXEL_FMT_D24S8, render.PIXEL_FMT_A8R8G8B8)]
    lost = render.texture("none.png")
    for texture in lost, depths:
        render.save_screen_to_texture(texture, wait())
        yield waits[-1]
    for arguments in "depths", "depths, colors", "lost, colors":
        show("render.create_render_target(%s)" % arguments)
    show("render.save_screen_to_texture(None, len)")
    show("render.save_screen_to_texture(whole, None)")


def scenario():
    # Red at the top left and green at the bottom right, on a blue background.
    render.set_background_color(0xff0000ff)
    render.create_font("large", "DejaVu Sans Mono", 42)
    marks = render.text("█", 0xffff0000, -4, -42), render.text("██", 0xff00ff00, 60, 40)
    for mark in marks:
        mark.set_font("large")
    for chapter in files, arrays, textures:
        yield chapter()

    print "each callback came once:", set(len(done.calls) for done in waits)

    # These are still running when the game ends.
    render.save_screen_to_file("late.png", render.IFF_PNG, True, wait())
    render.save_screen_to_array(array.array("I", [0]) * 6144, 96, 64, wait())
    for count in range(3):
        render.save_screen_to_texture(render.texture.create_empty(8, 8, 0, True), wait())


def init(argument):
    print "drawn on a thread of its own:", game3d.get_config_attribute("render", "EnableRenderThread")


def start():
    playing.play(scenario())
