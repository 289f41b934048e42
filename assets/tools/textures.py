"""Draws the engine's own textures. A color is red, green and blue from 0 to 1."""
from __future__ import division

import math
import random
import struct


def dds(size, faces, draw):
    """Returns a square texture or, with six faces, a cube map, with 32 bits per pixel and all mipmap levels. draw(face,
    level, u, v) returns a color."""
    levels = size.bit_length()
    flags = 0x2100f  # caps, height, width, pitch, pixel format, number of levels
    pixel_format = struct.pack('<8I', 32, 0x41, 0, 32, 0xff0000, 0xff00, 0xff, 0xff000000)
    caps = struct.pack('<5I', 0x401008, 0xfe00 if faces == 6 else 0, 0, 0, 0)
    data = bytearray(b'DDS ' + struct.pack('<7I44x', 124, flags, size, size, 4 * size, 0, levels) + pixel_format + caps)
    for face in range(faces):
        for level in range(levels):
            side = size >> level
            for y in range(side):
                for x in range(side):
                    colour = draw(face, level, (x + .5) / side, (y + .5) / side)
                    data.extend([int(255 * clamp(channel) + .5) for channel in reversed(colour)] + [255])
    return bytes(data)


def clamp(value):
    return min(max(value, 0), 1)


def mix(a, b, share):
    return [x + (y - x) * clamp(share) for x, y in zip(a, b)]


# Blue where a texture is too coarse for the screen, green where it fits, red where its detail is wasted.
LEVEL_COLOURS = [(.15, .35, 1), (0, .8, .9), (.1, .8, .2), (.95, .9, .1), (1, .55, .05), (1, .15, .1), (.9, .1, .7),
                 (1, 1, 1)]


def mipmap_debug(_, level, u, v):
    is_dark = level < 5 and (int(8 * u) + int(8 * v)) % 2
    return mix(LEVEL_COLOURS[level], (0, 0, 0), .2 * is_dark)


def invalid(_, level, u, v):
    return (1, 0, 1) if (int(4 * u) + int(4 * v)) % 2 == 0 else (.1, .1, .1)


def airport(face, level, u, v):
    """An open field of concrete under a fair sky. Smaller levels are hazier, for reflections on rough surfaces."""
    s, t = 2 * u - 1, 2 * v - 1
    direction = [(1, -t, -s), (-1, -t, s), (s, 1, t), (s, -1, -t), (s, -t, 1), (-s, -t, -1)][face]
    x, y, z = [part / math.sqrt(1 + s * s + t * t) for part in direction]
    blur = 2 ** level / 32

    sky = mix((.80, .86, .92), (.25, .46, .82), math.sqrt(max(y, 0)))
    ground = mix((.58, .58, .55), (.32, .31, .30), math.sqrt(max(-y, 0)))
    colour = mix(ground, sky, .5 + y / blur)
    from_sun = math.acos(min(.48 * x + .64 * y - .6 * z, 1))
    glow = math.exp(-(from_sun / (.07 + blur)) ** 2) / (1 + 4 * blur) + .3 * math.exp(-3 * from_sun)
    return mix(colour, (1, .98, .9), 1.3 * glow)


def lens_dirt(size):
    """Dried drops and dust on a lens, far out of focus: discs with a brighter rim. Returns the function that draws
    it."""
    dice = random.Random(7)
    pixels = [[.02, .02, .02] for _ in range(size * size)]
    for count, smallest, largest, brightness in (14, .05, .1, .1), (70, .014, .04, .22), (260, .003, .01, .4):
        for _ in range(count):
            x, y = dice.random() * size, dice.random() * size
            radius = dice.uniform(smallest, largest) * size
            tint = [dice.uniform(.25, 1) * brightness] * 3
            tint = [a * b for a, b in zip(tint, mix((1, .86, .7), (.72, .88, 1), dice.random()))]
            for row in range(max(int(y - radius), 0), min(int(y + radius) + 1, size)):
                for column in range(max(int(x - radius), 0), min(int(x + radius) + 1, size)):
                    out = math.hypot(column + .5 - x, row + .5 - y) / radius
                    cover = clamp((1 - out) * radius / (1 + .12 * radius)) * (.7 + .3 * out ** 3)
                    pixel = pixels[row * size + column]
                    pixel[:] = [old + cover * new for old, new in zip(pixel, tint)]

    levels = [pixels]
    for side in (size >> level for level in range(1, size.bit_length())):
        corners = [4 * side * row + 2 * column for row in range(side) for column in range(side)]
        blocks = ([levels[-1][corner + step] for step in (0, 1, 2 * side, 2 * side + 1)] for corner in corners)
        levels.append([[sum(channel) / 4 for channel in zip(*block)] for block in blocks])
    return lambda _, level, u, v: levels[level][int(v * (size >> level)) * (size >> level) + int(u * (size >> level))]


def tga(size, draw):
    """Returns a square image with 24 bits per pixel, top row first. draw(u, v) returns a color."""
    data = bytearray(struct.pack('<3B9x2H2B', 0, 0, 2, size, size, 24, 0x20))
    for y in range(size):
        for x in range(size):
            data.extend(int(255 * clamp(channel) + .5) for channel in reversed(draw((x + .5) / size, (y + .5) / size)))
    return bytes(data)


def waves(seed, count, shortest):
    """Returns (cycles along u, cycles along v, phase) for some waves. They tile, because the cycles are whole
    numbers."""
    dice = random.Random(seed)
    angles = [2.4 * number + dice.random() for number in range(count)]
    turns = [2 + (shortest - 2) * (number / count) ** 1.5 for number in range(count)]
    return [(round(many * math.cos(angle)), round(many * math.sin(angle)), dice.uniform(0, 2 * math.pi))
            for many, angle in zip(turns, angles)]


def ripples(waves):
    """Returns the function that draws a normal map. Long waves are a little steeper than short ones."""
    weights = [(a / math.hypot(a, b) ** 1.3, b / math.hypot(a, b) ** 1.3) for a, b, _ in waves]
    scale = .9 / math.sqrt(len(waves))

    def draw(u, v):
        slopes = [scale * math.cos(2 * math.pi * (a * u + b * v) + phase) for a, b, phase in waves]
        x, y = [sum(slope * weight[axis] for slope, weight in zip(slopes, weights)) for axis in (0, 1)]
        return [.5 + .5 * part / math.sqrt(x * x + y * y + 1) for part in (x, y, 1)]
    return draw


def water_details(waves):
    """Returns the function that draws a gray texture, with a net of bright lines where the waves cancel each other
    out."""
    def draw(u, v):
        height = sum(math.sin(2 * math.pi * (a * u + b * v) + phase) for a, b, phase in waves) / math.sqrt(len(waves))
        return [.4 + .4 * math.exp(-4 * abs(height))] * 3
    return draw


def draw_all():
    yield 'common/textures/WaterNormalMap1.tga', tga(128, ripples(waves(1, 20, 12)))
    yield 'common/textures/WaterNormalMap2.tga', tga(128, ripples(waves(2, 20, 16)))
    yield 'common/textures/WaterDetails.tga', tga(128, water_details(waves(3, 12, 8)))
    yield 'common/textures/lens_dirt.dds', dds(512, 1, lens_dirt(512))
    yield 'common/textures/mipmap_debug.dds', dds(128, 1, mipmap_debug)
    yield 'common/invalidres/sfx.dds', dds(64, 1, invalid)
    yield 'common/env/airport.dds', dds(64, 6, airport)
