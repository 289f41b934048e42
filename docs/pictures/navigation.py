import os
from glob import glob
from struct import unpack_from

import render
from math3d import vector

from init import look, on_ground, run, take, wait, write

HALF = 16     # meters: half the size of the painted area
PIXELS = 320  # of its texture
BLENDED = """RS_Blend = true;
RS_BlendSrcFactor = FactorSrcAlpha;
RS_BlendDstFactor = FactorInvSrcAlpha;
RS_ZWritable = false;
#define MUL_TEXTURE TRUE
#include "simpletech.kfx"
"""


def find_edges():
    """Returns the edges of all polygons in the page's mesh, from its files."""
    nav.save("people", os.path.abspath("people.nav"))
    for path in glob("people/*.tile"):
        with open(path, "rb") as file:
            tile = file.read()[8:]
        polygons, vertices = unpack_from("<2i", tile, 24)
        places = [vector(*unpack_from("<3f", tile, 100 + 12 * index)) for index in range(vertices)]
        first = 100 + 12 * vertices
        for start in range(first, first + 32 * polygons, 32):
            polygon = [places[index] for index in unpack_from("<6H", tile, start + 4)[:ord(tile[start + 30])]]
            for edge in zip(polygon, polygon[1:] + polygon[:1]):
                if max(place.length for place in edge) < 2 * HALF:
                    yield edge


def draw(lines, width, color, height):
    """Draws lines on the ground."""
    quads = []
    for start, end in lines:
        ahead = end - start
        pieces = int(ahead.length / 0.4) + 1
        places = [start + ahead * (float(piece) / pieces) for piece in range(pieces + 1)]
        places = [on_ground(place.x, height, place.z) for place in places]
        side = vector(ahead.z, 0, -ahead.x)
        side.normalize()
        side *= width / 2
        quads += [(a - side, b - side, b + side, a + side, color) for a, b in zip(places, places[1:])]
    world.primitives(scene).create_poly4(quads)


def tint():
    """Colors the ground wherever the mesh is."""
    color = render.texture.create_empty(PIXELS, PIXELS, render.PIXEL_FMT_A8R8G8B8)
    pixels = color.get_data()
    for index in range(PIXELS * PIXELS):
        x, z = [(pixel + 0.5) * 2 * HALF / PIXELS - HALF for pixel in (index % PIXELS, index / PIXELS)]
        found = nav.find_nearest_poly("people", on_ground(x, 0, z), vector(0.3, 1, 0.3))
        pixels[index] = 0x373090ff if found and abs(found.x - x) + abs(found.z - z) < 0.1 else 0x3090ff
    color.flush_data(pixels)

    def corner(x, z):
        return on_ground(x, 0.08, z), (x + HALF) / 2.0 / HALF, (z + HALF) / 2.0 / HALF

    write("common/shader/blended.kfx", BLENDED)
    cells = world.primitives(scene)
    cells.create_poly4([(corner(x, z + 1), corner(x + 1, z + 1), corner(x + 1, z), corner(x, z))
                        for x in range(-HALF, HALF) for z in range(-HALF, HALF)])
    cells.set_texture(0, color)
    cells.set_technique(render.technique(1, "common/shader/blended.fx", "TShader"))


def path():
    """The page's mesh, and the path around its crate."""
    global ground
    ground = scene.get_models_in_group("crates")[0]
    scene.vegetation_enable = False
    sun.direction = vector(-0.7, -0.8, 0.8)
    hero.position = on_ground(0, 0, -3)
    run("crate = ")
    tint()
    draw(find_edges(), 0.04, 0xffffffff, 0.1)
    draw(zip(corners, corners[1:]), 0.12, 0xffff8000, 0.12)
    goal = scene.create_decal(render.texture("camp/ring.png"))
    goal.position, goal.scale = corners[-1] + vector(0, 0.15, 0), vector(1, 1, 1)
    look((9, 7, -3), (0, 0, 0), 53)
    yield wait(0.5)
    yield take("navigation.jpg", 640, 360)


PICTURES = path,
