# A change of the display mode loses and resets the device once. The following frames have the new size.
import struct
import sys
import types

import game3d

render = sys.modules.setdefault("render", types.ModuleType("render"))
heard = []
render.on_device_lost = lambda: heard.append("lost")
render.on_device_restored = lambda: heard.append("restored at %d x %d" % game3d.get_window_size()[:2])


def change_mode():
    for attempt in "first", "second":
        game3d.set_window_size(96, 40, 32, game3d.WINDOW_TYPE_NORMAL)


def on_capture_finish():
    print "The device was", ", ".join(heard)
    print "The picture has %d x %d pixels" % struct.unpack_from("<2i", open("snap0000.bmp", "rb").read(), 18)
    sys.exit()
