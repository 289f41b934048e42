# The automatic player for `soak`, which also writes the figures. They are taken at the same point of each round, so
# that you can compare them.
import gc
import os
import time
import traceback

import game3d
import profiling
import render

import measuring
import player

ROWS = 20
SIZES = (400, 260), (512, 300), (333, 217)
HOME_SIZE = 320, 240
KINDS = profiling.RM_TEXTURE, profiling.RM_VERTEX_BUFFER, profiling.RM_INDEX_BUFFER, profiling.RM_RENDER_SURFACE
DEVICE_OBJECTS = "Texture", "RenderTarget", "DepthSurface", "DynamicVertexPool", "Stream", "VertexBuffer"
COLUMNS = ("seconds", "loads", "resizes", "memory KB", "heap KB", "descriptors", "threads", "script objects",
           "device objects", "device KB")


def write(row):
    with open("figures.txt", "a") as figures:
        figures.write("  ".join(str(cell).rjust(len(name)) for cell, name in zip(row, COLUMNS)) + "\n")


def measure():
    gc.collect()
    time.sleep(0.5)  # until the driver has drawn all frames, which take up to 20 MB
    return (profiling.get_process_mem_used() >> 10, measuring.heap_in_use(),
            len(os.listdir("/proc/self/fd")), len(os.listdir("/proc/self/task")), len(gc.get_objects()),
            count_device_objects(), sum(map(profiling.rm_resource_size, KINDS)) >> 10)


def count_device_objects():
    report = render.output_debug_status(1)
    return sum(report.count("<%s " % element) for element in DEVICE_OBJECTS)


def rounds(minutes, loads, resizes):
    began, resized = time.time(), 0
    write(COLUMNS)
    for loaded in range(1, loads + 1):
        player.load_anew()
        while resized < resizes * loaded // loads:
            for size in SIZES[resized // 2 % len(SIZES)], HOME_SIZE:  # figures are only comparable at the same size
                resized += 1
                for step in player.resize(*size):
                    yield
        while True:
            for step in player.try_everything():
                yield
            if time.time() - began >= 60.0 * minutes * loaded / loads:
                break
        if loaded == 1 or loaded * ROWS % loads < ROWS:
            write((int(time.time() - began), loaded, resized) + measure())


def play(minutes, loads, resizes):
    try:
        for step in rounds(minutes, loads, resizes):
            yield
    except Exception:
        print "[ERROR] " + traceback.format_exc()
    game3d.exit()
