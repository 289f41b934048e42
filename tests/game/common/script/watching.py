"""For games that play videos."""
import os

import playing


def until(condition):
    """To be yielded."""
    while not condition():
        yield


def programs():
    """The ids of this client's children."""
    def parent(id):
        try:
            return int(open("/proc/%s/stat" % id).read().rsplit(")")[-1].split()[1])
        except (IOError, IndexError):
            return 0
    return [int(id) for id in os.listdir("/proc") if id.isdigit() and parent(id) == os.getpid()]


def letter(color):
    """The initial of a pure colour, to which compression may have done a little harm; '?' for any other."""
    levels = "".join("0" if level < 12 else "1" if level > 243 else "?" for level in
                     [color >> shift & 0xff for shift in 16, 8, 0])
    return {"100": "r", "010": "g", "001": "b", "111": "w", "000": "."}.get(levels, "?")


def until_seen(places, letters):
    """To be yielded: until the screen has these colours at these places."""
    last = None
    while last != letters:
        seen = yield playing.look()
        now = "".join(letter(seen.at(x, y)) for x, y in places)
        if now != last:
            print "to be seen:", now
        last = now
