# -*- coding: utf-8 -*-
import desktop
import game3d
import playing
from playing import look, show

game3d.load_plugin("zidaruz.dll")
from zidaruz import cc

RED, GREEN, BLUE = cc.Color4B(255, 0, 0, 255), cc.Color4B(0, 255, 0, 255), cc.Color4B(0, 0, 255, 255)
NAMES = {0xff0000: "red", 0x00ff00: "green", 0x0000ff: "blue", 0xffffff: "white", 0x00ffff: "cyan"}
WIDTH, HEIGHT = 640, 400
scene = None


def put(label, x=20, y=20):
    """Adds the label. x and y are the distances between its top left corner and that of the window."""
    label.setAnchorPoint(cc.Vec2(0, 1))
    label.setPosition(x, HEIGHT - y)
    scene.addChild(label)
    return label


def alone(label):
    scene.removeAllChildren()
    return put(label)


def ttf(text, size=60):
    return cc.Label.createWithTTF(text, "sans.ttf", size)


def get_color_row(seen, y):
    """Returns the sequence of pure colors in a row of pixels."""
    names = [NAMES[pixel] for pixel in seen.pixels[y * WIDTH:y * WIDTH + 200] if pixel in NAMES]
    return " ".join(name for name, before in zip(names, [None] + names) if name != before)


def fonts():
    for name, make in [("TrueType", lambda: ttf("I")), ("system", lambda: cc.Label.createWithSystemFont("I", "Nemo", 60))]:
        label = alone(make())
        label.setTextColor(RED)
        print name, "plain:", get_color_row((yield look()), 55)
        label.enableOutline(GREEN, 3)
        label.enableShadow(BLUE, cc.Size(20, 0))
        print name, "outline and shadow:", get_color_row((yield look()), 55)
        label.disableEffect()
        label.enableGlow(GREEN)
        seen = yield look()
        halo = [seen.at(x, 55) >> 8 for x in range(10, 30) if 0 < seen.at(x, 55) < 0x10000]
        print name, "glow rises to the letter:", len(set(halo)) > 2 and halo == sorted(halo), get_color_row(seen, 55)

    label = alone(ttf("I"))
    plain = (yield look()).box()
    label.setTTFConfig({"fontFilePath": "sans.ttf", "fontSize": 60, "distanceFieldEnabled": True})
    scaled = (yield look()).box()
    print "a scaled font stands where a plain one does:", all(abs(a - b) <= 2 for a, b in zip(plain, scaled))

    alone(cc.Label.createWithBMFont("blocks.fnt", "aab"))
    seen = yield look()
    print "bitmap font:", seen.box(), seen.count(0xffffff)
    alone(cc.Label.createWithCharMap("white.tga", 8, 8, ord("0"))).setString("03")
    print "character map:", (yield look()).box()
    alone(cc.LabelNew.create("I", "Nemo", 60)).setColor(cc.Color3B(0, 255, 0))
    print "LabelNew:", get_color_row((yield look()), 55)
    for line in "cc.Label.createWithTTF('a', 'none.ttf', 9)", "cc.Label.createWithTTF('a', 'cut.ttf', 9)":
        show(line)


def markup():
    label = alone(ttf("#RI#E(buy)#GI#e#BI#p(cyan.tga)"))
    label.setRichMode(True)
    seen = yield look()
    print "rich mode:", get_color_row(seen, 55), seen.count(0x00ffff), repr(label.getClickEvent(cc.Vec2(27, 35)))
    label.removeAllChildren()
    print "without its picture:", (yield look()).count(0x00ffff)

    rich = alone(cc.LabelRich.create())
    rich.initWithString("#RI#E(sell)#GI#e#BI#p(cyan.tga)", "sans.ttf", 60, cc.Size(0, 100), cc.TEXTHALIGNMENT_LEFT)
    seen = yield look()
    print "LabelRich:", get_color_row(seen, 55), seen.count(0x00ffff), repr(rich.getClickEvent(cc.Vec2(45, 50)))
    for line in ["rich.getDescription()[:50]", "sorted(rich.getTextDefinition().items())[:4]",
                 "rich.setTextDefinition(rich.getTextDefinition())", "rich.initWithString('', '', 1, cc.Size())"]:
        show(line)


def typing():
    field = alone(cc.TextFieldTTF.create("Your name", "sans.ttf", 20))
    field.attachWithIME()
    backspace = (0x100, 8, 1), (0x102, 8, 1), (0x101, 8, 1)
    desktop.post(*[(0x102, ord(letter), 1) for letter in u"Zo\x01x"])
    desktop.post(*backspace)
    desktop.post(*[(0x102, ord(letter), 1) for letter in u"e\rlost"])
    for frame in range(5):
        yield
    print "typed:", repr(field.getString()), field.detachWithIME()


def gallery():
    """Saves gallery.png, to be checked by eye."""
    scene.removeAllChildren()
    scene.addChild(cc.LayerColor.create(cc.Color4B(44, 58, 80, 255)))
    gold, dark = cc.Color4B(255, 205, 100, 255), cc.Color4B(10, 10, 20, 255)
    put(ttf("AVAST, To a plain Wave. 汉字", 20), 20, 12)
    put(cc.Label.createWithSystemFont("A system font: gjpq 汉字一。", "DejaVu Serif", 20), 330, 12)
    for x, make in (20, ttf), (330, lambda text, size: cc.Label.createWithSystemFont(text, "Nemo", size)):
        put(make("Outline", 30), x, 48).enableOutline(dark, 2)
        put(make("Glow", 30), x + 130, 48).enableGlow(cc.Color4B(60, 200, 255, 255))
        put(make("Shade", 24), x + 220, 52).enableShadow(dark)
    for x, size in (20, 12), (110, 24), (280, 110):
        put(ttf("Scaled"), x, 90).setTTFConfig({"fontFilePath": "sans.ttf", "fontSize": size, "distanceFieldEnabled": True})
    for alignment in range(3):
        label = put(ttf("Lines break at blanks when they are full", 15), 20 + 150 * alignment, 220)
        label.setDimensions(130, 0)
        label.setHorizontalAlignment(alignment)
        label.setTextColor(gold)
    label = put(ttf("#RRed #cFFA040amber#n and #p(cyan.tga) a picture,#r#E(x)#Ga link#e", 20), 20, 300)
    label.setRichMode(True)
    label.enableOutline(dark, 1)
    put(cc.LabelRich.create(), 380, 300).initWithString("#WLabel#YRich #Gtext", "sans.ttf", 20)
    letter = put(ttf("Letters", 24), 490, 230).getLetter(2)
    letter.setRotation(25)
    letter.setColor(cc.Color3B(255, 90, 90))
    put(cc.TextFieldTTF.create("Your name", "sans.ttf", 18), 380, 350)
    yield playing.save("gallery.png")


def scenario():
    global scene
    scene = cc.Scene.create()
    cc.Director.getInstance().runWithScene(scene)
    yield
    for chapter in fonts, markup, typing, gallery:
        yield chapter()
    put(ttf("The client ends with this still held")).retain()


def init(argument):
    pass


def start():
    playing.play(scenario())
