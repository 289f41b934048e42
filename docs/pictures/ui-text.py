import os

from init import take

CREAM = 255, 242, 216
SMILE = """
...yyyyyy...
..yyyyyyyy..
.yyyyyyyyyy.
yyykyyyykyyy
yyykyyyykyyy
yyyyyyyyyyyy
yyyyyyyyyyyy
yykyyyyyykyy
yyykyyyykyyy
.yyykkkkyyy.
..yyyyyyyy..
...yyyyyy...
""".split()


def show(text, x, y, size=16, width=0, alignment=0):
    """Returns the label, whose top left corner is at this position."""
    label = cc.Label.createWithTTF(text, "DejaVu Sans", size)
    label.setDimensions(width, 0)
    label.setHorizontalAlignment(alignment)
    label.setTextColor(cc.Color4B(*CREAM + (255,)))
    label.setAnchorPoint(cc.Vec2(0, 1))
    label.setPosition(x, y)
    ui.addChild(label)
    return label


def looks():
    """Effects, alignments, and markup."""
    ui.addChild(cc.LayerColor.create(cc.Color4B(62, 66, 84, 255), 800, 600))
    show("Outline", 100, 385, 30).enableOutline(cc.Color4B(160, 48, 0, 255), 2)
    show("Glow", 310, 385, 30).enableGlow(cc.Color4B(40, 160, 220, 255))
    show("Shadow", 520, 385, 30).enableShadow(cc.Color4B(0, 0, 0, 255), cc.Size(3, -3))
    for alignment in range(3):
        show("Find the lost sheep before the sun goes down.", 100 + 210 * alignment, 325, 16, 180, alignment)
    for x, text in (100, "#YSword#n for #cFF800012#n"), (310, "#RRed#n, #Ggreen#n, #Yyellow#n"), (520, "#OOrange#n, #Ppink#n, #Dgold#n"):
        show(text, x, 240).setRichMode(True)
    yield take("ui-text.png", 640, 200)


def markup():
    """Codes, and what they become."""
    ui.removeAllChildren()
    ui.addChild(cc.LayerColor.create(cc.Color4B(32, 30, 40, 255), 800, 600))
    os.makedirs("res/emote/7")
    colors = {".": "\0\0\0\0", "y": "\xff\xd0\x30\xff", "k": "\x50\x30\x10\xff"}
    smile = cc.Image.create()
    smile.initWithRawData("".join(colors[pixel] for pixel in "".join(SMILE)), 12, 12, 8, False)
    smile.saveToFile("res/emote/7/00000.png", False)
    rows = "#RRed#n, #Ggreen#n, and white", "#cFF80C0Pink#n by its number", "Well done! #7", "One line#rand another"
    for row, text in enumerate(rows):
        y = 375 - 45 * row
        code = cc.Label.createWithTTF(text, "DejaVu Sans Mono", 14)
        code.setAnchorPoint(cc.Vec2(0, 0.5))
        code.setPosition(140, y)
        ui.addChild(code)
        result = show(text, 430, y, 18)
        result.setAnchorPoint(cc.Vec2(0, 0.5))
        result.setRichMode(True)
    yield take("ui-text-markup.png", 560, 200)


PICTURES = looks, markup
