# -*- coding: utf-8 -*-
import game3d
import playing
import render
from playing import look, save, show

BLOCK = "█"  # fills its whole cell
RED, GREEN, BLUE, WHITE = 0xff0000, 0x00ff00, 0x0000ff, 0xffffff


def write(string, font, color=WHITE, x=10, y=10, encoding=game3d.ENCODING_UTF8):
    text = render.text(string, 0xff000000 | color, x, y, True, encoding)
    text.set_font(font)
    return text


def places():
    render.set_background_color(0xff102030)
    text = write("L", "sans", RED)
    seen = yield look()
    yield save("letter.png")
    left, top, right, bottom = seen.box(0x102030)
    width, height = text.size
    print "the letter lies in its measures:", 10 <= left < right <= 10 + width and 10 <= top < bottom <= 10 + height
    print "it is upright:", [seen.at(x, y) == RED for y in (top + 1, bottom - 2) for x in (left + 1, right - 2)]

    render.set_background_color(0xff000000)
    text.set_color(0xff00ff00)
    first = yield look()
    text.set_coord((50.75, 30.25))
    moved = yield look()
    print "moved by", [b - a for a, b in zip(first.box(), moved.box())]
    print "as sharp as before:", sorted(moved.pixels) == sorted(first.pixels), moved.count(GREEN) > 30

    text.set_coord((10, 0))
    line = (yield look()).box()
    text.set_text("L\nL")
    lines = (yield look()).box()
    print "two lines:", lines[:3] == line[:3], lines[3] - line[3] >= height
    text.visible = False
    print "hidden:", (yield look()).box()
    sizes = [render.text(written).size for written in (u"ä", "ä", "")]
    for written in u"ä", "ä", "":
        text.set_text(written)
        sizes.append(text.size)
    print "unicode:", [sizes[i] == sizes[i + 1] for i in (0, 1, 3, 4)]
    late = render.text("L", 0xffffffff, 0, 0, False)
    print "made hidden:", (yield look()).box()
    late.visible = True
    print "shown:", (yield look()).box() is not None
    del late
    print "dropped:", (yield look()).box()

    # Text that is created later is drawn on top.
    text = write(BLOCK, "sans", RED), write(BLOCK, "sans", BLUE, 16)
    text[1].set_color(0x800000ff)
    yield save("blocks.png")


def encodings():
    names = "ascii latin-1 utf-8 utf-16-le utf-32-le utf-16-le utf-32-le gb2312 gbk cp936".split()
    for encoding, name in enumerate(names):
        string = u"Ab" + u"±é"[:2 if encoding else 0]
        text = write(string.encode("utf-8"), "sans")
        wanted = yield look()
        text.set_text(string.encode(name), encoding)
        print "encoding", text.encoding, (yield look()) == wanted and wanted.box() is not None
    for string, encoding in ("A\xff", game3d.ENCODING_UTF8), ("A", 10), ("A", -1):
        text.set_text(string, encoding)
        print "no text:", text.size[0], (yield look()).box()


def styles():
    render.create_font_by_filename("serif", "serif.ttf", 20, True)
    render.create_font("installed", "DejaVu Serif", 20, True)
    for font in "sans", "serif", "installed":
        text = write("Kivo", font)
        yield save(font + ".png")

    font = render.create_font("serif", "anything", 5)
    text = write("Kivo", "serif")
    plain = yield look()
    for name, value, back in ("size", 30, 20), ("weight", 700, 400), ("italic", True, False), ("feather", 2, 0):
        setattr(font, name, value)
        changed = yield look()
        setattr(font, name, back)
        print name, "changes it:", changed != plain, "and back:", (yield look()) == plain

    font = render.create_font("effects", "DejaVu Sans", 20, True)
    text = write("l", "effects", RED)
    render.set_background_color(0xff0000ff)
    plain = yield look()
    font.stroke = True
    font.stroke_color = 0xff00ff00
    stroked = yield look()
    print "stroke:", [b - a for a, b in zip(plain.box(BLUE), stroked.box(BLUE))], stroked.count(GREEN) > 20
    font.stroke = False
    shaded = yield look()
    print "shadow:", font.shadow, [b - a for a, b in zip(plain.box(BLUE), shaded.box(BLUE))], shaded.count(0) > 10
    render.set_background_color(0xff000000)


def releases():
    font = render.create_font("brief", "DejaVu Sans", 30)
    same = render.create_font("brief", "DejaVu Sans", 30)
    text = write("Kivo", "no such font")
    default = yield look()
    text.set_font("brief")
    print "its own font:", (yield look()) != default
    render.release_font(font)
    print "goes on with the default font:", (yield look()) == default
    for line in "font.size", "same.stroke = True", "render.release_font(font)", "render.release_font(text)":
        show(line)
    show("render.create_font('brief', 'DejaVu Sans', 11).size")
    show("render.font()")

    render.set_render_mode(160, 80, 16, True)
    print "after a reset of the device:", (yield look()) == default

    resets = []
    render.on_device_restored = lambda: resets.append(game3d.get_window_size()[:2] == render.get_viewport_size())
    for size in (240, 200), (160, 80):
        render.set_render_mode(size[0], size[1], 32, True)
        print "in a mode of", size, "it keeps its place:", (yield look()).box() == default.box(), resets


def extreme_sizes():
    text = write("W", "sans")
    for size in 0, -5, float("nan"), 1e30, 1000:
        font = render.create_font("odd", "DejaVu Sans", size)
        font.feather = 2 ** 31 - 1
        text.set_font("odd")
        print "size", size, "draws", (yield look()).box(), text.size[0]
        render.release_font(font)
    text.set_coord((float("nan"), float("inf")))
    yield look()
    # The length limit is in the middle of a character.
    text = write("x" + "é" * 1250, "sans")
    print "a long text is cut:", (yield look()).box()[2]
    text = render.text()
    for line in ("text.set_coord([1, 2])", "text.set_coord((1, 2, 3))", "text.visible = 1", "text.size[0], text",
                 "render.text.__new__(render.text).size"):
        show(line)
    render.create_font_by_filename("lost", "none.ttf", 12)


def scenario():
    render.create_font("sans", "DejaVu Sans", 24, True)
    for chapter in places, encodings, styles, releases, extreme_sizes:
        yield chapter()
    global kept
    kept = write("still here at the end", "sans")


def init(argument):
    pass


def start():
    playing.play(scenario())
