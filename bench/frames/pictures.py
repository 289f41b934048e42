"""Checks the pictures of each test. A check gets two consecutive frames of the game and two of the floor program. It
returns what is wrong with the game's, or None."""
import operator
import statistics
import struct
import zlib

WIDTH, HEIGHT = 800, 600


class Picture:
    def __init__(self, path):
        self.bytes = path.read_bytes()  # RGB, the bottom row first

    def tiles(self, width, height):
        """Returns the bytes of each tile, row by row from the bottom left."""
        return [b''.join(self.bytes[3 * (y * WIDTH + left):3 * (y * WIDTH + left + width)]
                         for y in range(bottom, bottom + height))
                for bottom in range(0, HEIGHT, height) for left in range(0, WIDTH, width)]

    def save(self, path):
        def chunk(body):
            return struct.pack('>I', len(body) - 4) + body + struct.pack('>I', zlib.crc32(body))
        rows = b''.join(b'\0' + row for row in reversed(self.tiles(WIDTH, 1)))
        path.write_bytes(b'\x89PNG\r\n\x1a\n' + chunk(b'IHDR' + struct.pack('>IIBBBBB', WIDTH, HEIGHT, 8, 2, 0, 0, 0)) +
                         chunk(b'IDAT' + zlib.compress(rows)) + chunk(b'IEND'))


def distance(one, other):
    """Returns the mean difference per channel."""
    return 0 if one == other else sum(map(abs, map(operator.sub, one, other))) / len(one)


def same(game, floor):
    """Compares tiles that are as small as one model. A moving object has two positions, and the two frames may have
    them in any order."""
    game, floor = ([picture.tiles(8, 6) for picture in pair] for pair in (game, floor))
    if sum(map(any, floor[0])) < 1000:
        return 'the floor shows too little'
    wrong = min(sum(distance(*tiles) > 6 for pair in zip(game, order) for tiles in zip(*pair))
                for order in (floor, floor[::-1]))
    return f"{wrong} tiles differ from the floor's" if wrong else None


def posed(game, floor):
    """Each character must have the outline of one of the floor's poses, the next character the next pose, and all must
    move on."""
    def outlines(picture):
        return [int.from_bytes(bytes(map(bool, tile[::3])), 'big') for tile in picture.tiles(80, 60)]

    poses, phases = outlines(floor[0]), []
    for picture in game:
        phases.append([])
        for index, outline in enumerate(outlines(picture)):
            misses, phase = min(((outline ^ pose).bit_count(), phase) for phase, pose in enumerate(poses))
            if misses >= poses[phase].bit_count() / 4:
                return f'character {index} has no pose of the clip'
            phases[-1].append(phase)
    leads = [(phase - index - phases[0][0] + 50) % 100 for index, phase in enumerate(phases[0])]
    if max(leads) - min(leads) > 10:
        return 'the characters are not each at its own phase'
    if any(map(operator.eq, *map(outlines, game))):
        return 'a character stands still'
    if abs(sum(game[0].bytes) / sum(floor[0].bytes) - 1) > 0.1:
        return "the characters are not lit and painted as the floor's"
    return None


def raining(game, floor):
    """The positions are random. The particles must cover as much as the floor's 10,000 and be as bright, and the faint
    ones must be lower."""
    def measure(picture):
        drops = [(red, index // WIDTH) for index, red in enumerate(picture.bytes[::3]) if red]
        faint, bright = [y for red, y in drops if red < 96], [y for red, y in drops if red > 192]
        fall = statistics.fmean(bright) - statistics.fmean(faint) if faint and bright else 0
        return len(drops), sum(picture.bytes), fall

    limits = ('cover', 0.05), ('brightness', 0.05), ('fall', 0.2)
    for (name, limit), own, wanted in zip(limits, measure(game[0]), measure(floor[0])):
        if abs(own - wanted) >= limit * wanted:
            return f"the particles' {name} is {own:.0f}, and the floor's {wanted:.0f}"
    return 'the particles stand still' if game[0].bytes == game[1].bytes else None
