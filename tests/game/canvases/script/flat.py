# Shared by all chapters. Images are written as rows of letters, from the top down, for example "rg bw".
import struct

import playing
import render
from math3d import vector2

COLORS = {"r": 0xff0000, "g": 0x00ff00, "b": 0x0000ff, "w": 0xffffff, "y": 0xffff00, "m": 0xff00ff, "c": 0x00ffff,
          "a": 0xaaaaaa, ".": 0}


def paint(name, rows):
    """Writes a TGA file. '-' is transparent."""
    rows = rows.split()
    with open("res/" + name, "wb") as file:
        file.write(struct.pack("<BBB9xHHBB", 0, 0, 2, len(rows[0]), len(rows), 32, 8))
        for letter in "".join(reversed(rows)):
            file.write(struct.pack("<I", 0 if letter == "-" else 0xff000000 | COLORS[letter]))
    return render.texture(name)


def write(name, text):
    with open("res/" + name, "w") as file:
        file.write(text)


def put(canvas, thing, x, y, **settings):
    assert canvas.add_object(thing)
    thing.position = vector2(x, y)
    for name, value in settings.items():
        setattr(thing, name, value)
    return thing


def letter(color):
    return next((key for key, value in COLORS.items() if value == color), "?")


def print_pixels(what):
    """Logs which part of the window is drawn on, and the colors there."""
    seen = yield playing.look()
    left, top, right, bottom = seen.box() or (0, 0, 0, 0)
    rows = ("".join(letter(seen.at(x, y)) for x in range(left, right)) for y in range(top, bottom))
    print "%s at %d, %d: <%s>" % (what, left, top, " ".join(rows))
