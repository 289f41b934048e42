# The pictures are of what the window shows.
import struct
import sys


def on_capture_finish():
    for name in "snap0000.bmp", "snap0001.bmp":
        picture = open(name, "rb").read()
        pixels, = struct.unpack_from("<I", picture, 10)
        blue, green, red = struct.unpack_from("<3B", picture, pixels)
        print "%s: %d x %d, %02x%02x%02x" % ((name,) + struct.unpack_from("<2i", picture, 18) + (red, green, blue))
    sys.exit()
