import struct

import init


def describe(name):
    picture = open(name, "rb").read()
    pixels, = struct.unpack_from("<I", picture, 10)
    width, height, _, bits = struct.unpack_from("<2i2H", picture, 18)

    def at(x, y):
        blue, green, red = struct.unpack_from("<3B", picture, pixels + (y * width + x) * bits / 8)
        return "wood" if red > green > blue else "ground"

    print "%s: %d x %d, %s in the middle, %s in the corner" % (
        name, width, height, at(width / 2, height / 2), at(width - 1, height - 1))


def on_window_resize(width, height):
    init.told = width, height


def on_capture_finish():
    describe("snap0000.bmp")
