import os

import render
from math3d import vector2

from init import find, run, take, write

SHIP = """
....................
...cc.....mrr.......
..cccc....mrrrr.....
..........mrr.....cc
........ssmsss...ccc
.......sssmssss.....
......ssssmsssss....
......ssssmsssss....
.......tttmtttt.....
..........m.........
...bbbbbbbbbbbbbbb..
....bbdbbdbbdbbdb...
wwwwwdddddddddddwwww
wxxwwwwwwxxxwwwwwwxx
wwwwwxxxwwwwwwwxxwww
wwwwwwwwwwwwwwwwwwww
""".split()
COLORS = {".": 0xff8cc4e8, "c": 0xffe8f4fc, "r": 0xffd83828, "m": 0xff5c3c28, "s": 0xfffcf0d4, "t": 0xffdcc498, "b": 0xffb06c38,
          "d": 0xff7c4424, "w": 0xff2c6ca8, "x": 0xff6cacd8}


def pixels():
    """A small image at 16 times its size, without and with the material of the page."""
    import world2d
    global ship
    os.makedirs("res/common/shader")
    write("common/shader/pixels.kfx", find("// common/shader/pixels.kfx"))
    texture = render.texture.create_empty(20, 16, render.PIXEL_FMT_A8R8G8B8)
    data = texture.get_data()
    for index, color in enumerate("".join(SHIP)):
        data[index] = COLORS[color]
    texture.flush_data(data)
    canvas, ship = world2d.canvas(), world2d.image2d(texture, "ship")
    canvas.add_object(ship)
    ship.position, ship.scale = vector2(400, 300), vector2(16, 16)
    yield take("world2d.png", 318, 240, "without a material")
    run("hard = ")
    yield take("world2d.png", 318, 240, "ship.set_mtl(hard)")


PICTURES = pixels,
