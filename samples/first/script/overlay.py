# A radar in the top right corner that shows where you stand, and a ripple where you click. All of it is nodes of the
# UI kit with actions on them: nothing here runs in every frame.
import math

RADIUS, MARGIN = 56, 20  # points
STEP, REACH = 8, 44      # of the dot: for each step of yours, and from the middle at most

cc = None
scene = radar = dot = caption = None
player, place = "", (0, 0)


def show(width, height):
    global cc, scene, radar, dot, caption
    from zidaruz import cc  # there since init
    paint("disc", lambda r, angle: edge(1 - r))
    paint("ring", lambda r, angle: edge(0.018 - abs(r - 0.96)))
    paint("wave", lambda r, angle: max(0, 1 - abs(r - 0.8) / 0.2) ** 2)
    paint("beam", lambda r, angle: edge(0.96 - r) * max(0, 1 - angle / 2) ** 2)

    scene, radar = cc.Scene.create(), cc.Node.create()
    scene.addChild(radar)
    add(radar, "disc", RADIUS, (10, 18, 28), 190)
    for part, opacity in (1, 220), (0.66, 90), (0.33, 90):
        add(radar, "ring", RADIUS * part, (96, 214, 190), opacity)
    add(radar, "beam", RADIUS, (96, 214, 190), 150).runAction(cc.RepeatForever.create(cc.RotateBy.create(3, 360)))

    dot = cc.Node.create()
    radar.addChild(dot)
    add(dot, "disc", 4, (255, 196, 92))
    dot.runAction(cc.RepeatForever.create(cc.Sequence.create([
        cc.CallFunc.create(lambda: ripple(dot, cc.Vec2(), 16)), cc.DelayTime.create(1.5)])))

    caption = cc.Label.createWithTTF("", "DejaVu Sans", 13)
    caption.setRichMode(True)
    caption.setColor(cc.Color3B(96, 214, 190))
    caption.enableOutline(cc.Color4B(10, 18, 28, 255), 1)
    caption.setAnchorPoint(cc.Vec2(0, 1))
    radar.addChild(caption)
    tell()

    listener = cc.EventListenerTouchOneByOne.create()
    listener.setOnTouchBeganCallback(on_touch)
    cc.EventDispatcher.getInstance().addEventListenerWithSceneGraphPriority(listener, scene)
    cc.Director.getInstance().runWithScene(scene)  # which keeps it
    fit(width, height)


def fit(width, height):
    if scene:
        cc.Director.getInstance().getOpenGLView().setDesignResolutionSize(width, height, cc.RESOLUTIONPOLICY_EXACT_FIT)
        radar.setPosition(width - RADIUS - MARGIN, height - RADIUS - MARGIN)


def tell():
    who = player.replace("#", "##") + " stands" if player else "You stand"
    caption.setString("%s at #cFFC45C%d, %d" % ((who,) + place))
    width = caption.getContentSize().width
    caption.setPosition(min(-int(width / 2), RADIUS + MARGIN / 2 - width), -RADIUS - 6)  # on whole pixels it is sharp


def call_me(name):
    global player
    player = name
    tell()


def walk_to(x, y):
    global place
    place = x, y
    tell()
    step = min(STEP, REACH / max(1, math.hypot(x, y)))
    dot.stopActionByTag(1)
    dot.runAction(cc.EaseOut.create(cc.MoveTo.create(0.25, cc.Vec2(x * step, -y * step)), 2)).setTag(1)


def on_touch(touch, event):
    ripple(scene, touch.getLocation(), 36)
    return False  # it does not follow the touch


def ripple(parent, place, radius):
    ring = add(parent, "wave", radius / 5.0, (255, 196, 92))
    ring.setPosition(place)
    spread = cc.Spawn.create([cc.EaseOut.create(cc.ScaleBy.create(0.7, 5), 2), cc.FadeOut.create(0.7)])
    ring.runAction(cc.Sequence.create([spread, cc.RemoveSelf.create()]))


# --- The pictures are white, and made here.

SIDE = 2 * RADIUS  # pixels


def edge(inside):
    """From 0 to 1 within a pixel of where `inside` is 0."""
    return min(1, max(0, inside * RADIUS + 0.5))


def paint(name, opacity_at):
    """`opacity_at` gets the distance from the middle, 1 at the edge, and the angle counter-clockwise in radians."""
    places = [(i + 0.5) / RADIUS - 1 for i in range(SIDE)]
    pixels = "".join("\xff\xff\xff" + chr(int(255 * opacity_at(math.hypot(x, y), math.atan2(-y, x) % (2 * math.pi))))
                     for y in places for x in places)
    image = cc.Image.create()
    image.initWithRawData(pixels, SIDE, SIDE)
    cc.Director.getInstance().getTextureCache().addImage(image, name)


def add(parent, picture, radius, color, opacity=255):
    sprite = cc.Sprite.createWithTexture(cc.Director.getInstance().getTextureCache().getTextureForKey(picture))
    sprite.setScale(float(radius) / RADIUS)
    sprite.setColor(cc.Color3B(*color))
    sprite.setOpacity(opacity)
    parent.addChild(sprite)
    return sprite
