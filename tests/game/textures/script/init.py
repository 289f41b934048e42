import array
import shutil

import dyntex
import game3d
import math3d
import playing
import render
from playing import Wait, show


def words(texture):
    return " ".join("%08x" % pixel for pixel in texture.get_data(True))


def files():
    greys = render.texture("ui/greys.png")
    show("greys, greys.size, greys.dimension, greys.surface_size, greys.frame_count, greys.playing")
    show("words(greys)")
    show("words(render.texture('ui/deep.png'))")  # with 16 bits per channel
    show("[name for name in render.get_textures() if 'greys' in name]")
    show("render.texture('ui/parts.txg|none')")
    show("render.texture('x', type=99)")
    show("render.texture('x', data_provider=dyntex)")
    show("greys.register_on_end_event(len)")
    group = render.texture_group("ui/parts.txg")
    show("group, group.clip_count, group.get_clip(0).size, group.get_clip('row').size")
    for line in "group.get_clip(2)", "group.get_clip(0.0)", "render.texture_group(3)", "render.texture_group('none')":
        show(line)
    show("words(group.get_clip('right'))")
    hollow = render.texture.__new__(render.texture)
    show("hollow.size")
    show("str(hollow)")
    yield


def loads():
    shutil.copy("res/ui/greys.png", "res/later.png")
    done = Wait()
    later = render.texture("later.png", async_priority=game3d.ASYNC_LOW, async_callback=done)
    print "not at once:", done.calls
    print "loaded:", (yield done) == (later,), later.size
    done = Wait()
    render.texture("later.png", async_priority=game3d.ASYNC_HIGH, async_callback=done, async_data="mine")
    print "not at once either:", done.calls
    print "there already:", (yield done)
    done = Wait()
    render.texture("none.png", async_priority=game3d.ASYNC_HIGH, async_callback=done)
    print "a failure is heard too:", (yield done)

    shutil.copy("res/ui/greys.png", "res/unheard_hd.png")
    render.set_texture_appendix("_hd")
    unheard = render.texture("unheard.png", async_priority=game3d.ASYNC_LOW)
    while unheard.size == (0, 0):
        yield
    print "without a callback, by its appendix:", unheard.size


def sprites():
    sprite = render.texture("ui/blink.spr")
    sprite.playing = False
    sprite.cur_frame = 1
    sprite.cur_frame = 2
    yield
    show("sprite.frame_count, sprite.time_length, sprite.cur_frame, sprite.cur_time, sprite.playing, sprite.loop")
    for line in "sprite.cur_frame = 1L", "sprite.loop = 1", "sprite.speed_rate = '1'", "sprite.register_on_end_event(1)":
        show(line)
    sprite.loop = False
    replaced = Wait()
    sprite.register_on_end_event(replaced)
    for multiple in True, False:
        ended = Wait()
        sprite.register_on_end_event(ended, multiple)
        for round in range(2):
            sprite.cur_time = 0
            sprite.playing = True
            while not sprite.is_at_end:
                yield
            yield
            yield
        print "multiple", multiple, "->", ended.calls
    print "the first callback was replaced:", replaced.calls
    sprite.register_on_end_event(None)


def pixels():
    texture = render.texture.create_empty(2, 1, render.PIXEL_FMT_A8R8G8B8)
    texture.fill_color(0x80404040)
    data = texture.get_data()
    data[1] = 0xff00ff00
    show("texture.flush_data(array.array('I', data)), len(data)")
    show("texture.flush_data([])")
    data.append(0)
    show("texture.flush_data(data)")
    data.pop()
    show("texture.flush_data(data), len(data), words(texture)")
    data = texture.get_data(True)
    data[0] = 0
    show("texture.flush_data(data), len(data), words(texture)")
    show("texture.fill_color(0xffff0000), words(texture)")
    show("render.texture.create_empty(2, 2, render.PIXEL_FMT_R5G6B5).get_data()")
    show("None in [render.texture.create_empty(2, 2, format) for format in range(1, 12)]")
    show("render.texture.create_empty(2, 2, 0, True).get_data()")
    show("[render.texture.create_empty(side, side, 0) for side in 0, -1, 2 ** 31 - 1]")
    show("len(set(render.texture.create_normalmap(1, .2, 32, 32).get_data())) > 2")
    show("render.texture.create_normalmap(1, float('nan'), 2 ** 20, 2 ** 20)")
    yield


def shaders():
    target = render.texture.create_empty(4, 2, render.PIXEL_FMT_A8R8G8B8)
    shader = render.texture_shader()
    shader.set_target(target)
    shader.add_stage(render.TSOP_COPY, (0, 0, 4, 2))
    shader.set_param(0, 0, render.texture("ui/greys.png"), (0, 0, 4, 2))
    shader.add_stage(render.TSOP_COLOR + render.TSBLEND_RGB_COPY, (0, 0, 1, 1))
    shader.set_param(1, 0, 0xff909090)
    shader.add_stage(render.TSOP_COLOR + render.TSBLEND_RGB_COPY, (1, 0, 2, 1))
    shader.set_param(2, 0, (0., 1., 0., 1.))
    show("shader.add_stage(render.TSOP_COPY, (0, 0, 5, 2))")
    show("shader.set_param(1, 0, 0x00ff00ff)")
    show("shader.set_param(9, 0, math3d.matrix())")
    done = Wait()
    shader.shade(done, True)
    print "threaded:", (yield done), words(target)
    done = Wait()
    shader.set_target(target)
    shader.add_stage(render.TSOP_COLOR + render.TSBLEND_A_COPY, (0, 0, 4, 1))
    shader.set_param(0, 0, 0x10000000L)
    shader.shade(done)
    print "at once:", done.calls, words(target)


def scenario():
    for chapter in files, loads, sprites, pixels, shaders:
        yield chapter()


def init(argument):
    pass


def start():
    playing.play(scenario())
