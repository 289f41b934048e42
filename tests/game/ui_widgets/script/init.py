# -*- coding: utf-8 -*-
import game3d
import playing
from desktop import post, words
from playing import look

game3d.load_plugin("zidaruz.dll")
from zidaruz import cc, ccui

FONT, HEIGHT = "DejaVu Sans", 400
DOWN, MOVE, UP = 513, 512, 514
LINK = 'Buy <size=22><color=FFC45CFF>a <link="sword"><u=0>sword</u></link></color></size> <img="menu/button.png" scale=0.6> ' \
       'for <outline=1 color=C04040FF>12 coins</outline>, or <shadow>go on without one</shadow>. 中文也可以换行。<br>The end.'


def mouse(message, x, y):
    post((message, int(message != UP), words(x, HEIGHT - y)))
    yield
    yield


def click(x, y):
    yield mouse(DOWN, x, y)
    yield mouse(UP, x, y)


def place(widget, left, bottom, size=None, sliced=False):
    if sliced:
        widget.setScale9Enabled(True)
    if size:
        widget.ignoreContentAdaptWithSize(False)
        widget.setContentSize(cc.Size(*size))
    widget.setAnchorPoint(cc.Vec2(0, 0))
    widget.setPosition(left, bottom)
    scene.addChild(widget)
    return widget


def images():
    button, seen = place(ccui.Button.create("blue.tga", "white.tga", "two.tga"), 0, 0, (100, 100)), []
    for change in (lambda: None, lambda: mouse(DOWN, 50, 50), lambda: mouse(UP, 50, 50), lambda: button.setEnabled(False),
                   lambda: button.setEnabled(True) or button.setColor(cc.Color3B(0, 0, 128))):
        yield change()
        seen.append("%06x" % (yield look()).at(5, 350))
    print "button:", " ".join(seen)
    scene.removeAllChildren()

    bar = place(ccui.LoadingBar.create("two.tga", 25), 0, 0, (100, 100))
    seen = yield look()
    print "bar:", seen.box(), "%06x" % seen.at(22, 350)
    bar.setDirection(cc.LOADINGBAR_DIRECTION_RIGHT)
    seen = yield look()
    print "bar from the right:", seen.box(), "%06x" % seen.at(77, 350)
    bar.setScale9Enabled(True)
    bar.setCapInsets(cc.Rect(0, 0, 2, 1))
    seen = yield look()
    print "squeezed bar:", seen.box(), "%06x" % seen.at(77, 350)
    scene.removeAllChildren()

    place(ccui.CheckBox.create("blue.tga", "white.tga"), 0, 0, (100, 100))
    before = yield look()
    yield click(50, 50)
    print "box: %06x %06x" % (before.at(50, 350), (yield look()).at(50, 350))
    scene.removeAllChildren()

    slider = place(ccui.Slider.create(), 0, 0, (100, 199))
    slider.loadSlidBallTextureNormal("white.tga")
    yield mouse(DOWN, 10, 50)
    yield mouse(MOVE, 75, 50)
    yield mouse(UP, 75, 50)
    print "slider:", slider.getPercent(), (yield look()).box()
    scene.removeAllChildren()


def composites():
    """Properties of a widget must apply to all of its parts."""
    outlined = place(ccui.Text.create("Outlined", FONT, 24), 150, 350)
    outlined.setTextColor(cc.Color4B(255, 128, 0, 255))
    outlined.enableOutline(cc.Color4B(0, 0, 255, 255), 2)
    rich = place(ccui.RichText.create(LINK, FONT, 16, cc.Size(250, 0)), 300, 260)
    shapes = cc.DrawNode.create()
    shapes.setContentSize(cc.Size(40, 16))
    shapes.drawSolidRect(cc.Vec2(0, 0), cc.Vec2(40, 16), cc.Color4F(0, 0.5, 1, 0.5))
    shapes.drawLine(cc.Vec2(0, 0), cc.Vec2(40, 16), cc.Color4F(1, 0.5, 0, 1))
    timer = cc.ProgressTimer.create(cc.Sprite.create("menu/button.png"))
    timer.setPercentage(60)
    for node in shapes, timer:
        rich.pushBackElement(ccui.RichElementCustomNode.create(node))
    marked = place(ccui.Text.create("#Ymarked#n #p(menu/button.png)", FONT, 16), 150, 280)
    marked.setRichMode(True)
    widgets = [place(make_row("A button"), 2, 350), outlined, rich, marked]
    plain = yield look()
    cover = cc.LayerColor.create(cc.Color4B(0, 0, 0, 255), 640, HEIGHT)
    cover.setGlobalZOrder(1)
    scene.addChild(cover)
    covered = yield look()
    for widget in widgets:
        widget.setGlobalZOrder(2)
    print "raised:", covered.box(), (yield look()) == plain

    panel = ccui.Layout.create()
    panel.setBackGroundColorType(cc.BACKGROUNDCOLORTYPE_SOLID)
    panel.setBackGroundColor(cc.Color3B(255, 128, 0))
    widgets.append(place(panel, 20, 20, (100, 50)))
    cover.removeFromParent()
    plain = yield look()
    programs = cc.GLProgramCache.getInstance()
    for widget in widgets:
        widget.setGLProgram(programs.getGLProgram("ShaderPositionTextureColorGray_noMVP"))
    grey = yield look()
    weights = (0.2126, 16), (0.7152, 8), (0.0722, 0)
    wanted = [sum(weight * (color >> shift & 255) for weight, shift in weights) for color in plain.pixels]
    print "grey:", max(abs((color >> shift & 255) - value) for color, value in zip(grey.pixels, wanted)
                       for weight, shift in weights) < 4
    for widget in widgets:
        widget.setGLProgram(programs.getGLProgram("ShaderPositionTextureColor_noMVP"))
    print "in colour again:", (yield look()) == plain
    scene.removeAllChildren()


def make_row(title, picture="menu/row.png"):
    row = ccui.Button.create(picture, "menu/pressed.png")
    row.setScale9Enabled(True)
    row.setContentSize(cc.Size(140, 28))
    row.setTitleFontName(FONT)
    row.setTitleText(title)
    return row


def gallery():
    place(ccui.ImageView.create("menu/panel.png"), 4, 4, (632, 392), True)
    lists, touches = [], []
    for index, kind in enumerate([ccui.ListView, ccui.CircleListView, ccui.StepListView]):
        lists.append(place(kind.create(), 20 + 155 * index, 20, (140, 150)))
        lists[-1].setItemsMargin(4)
        lists[-1].setInertiaScrollEnabled(False)
        for number in range(8):
            lists[-1].pushBackCustomItem(make_row("%s %d" % (kind.__name__[:-8] or "Item", number)))
    lists[0].getItem(2).addTouchEventListener(lambda row, kind: kind != 1 and touches.append(kind))
    lists[2].SetPointer(cc.Vec2(0, 75))
    lists[2].InitialForStep(1)
    pages = place(ccui.PageView.create(), 485, 20, (135, 150))
    for color in (47, 125, 116), (150, 100, 60):
        page = ccui.Layout.create()
        page.setBackGroundColorType(cc.BACKGROUNDCOLORTYPE_SOLID)
        page.setBackGroundColor(cc.Color3B(*color))
        pages.addPage(page)

    place(make_row("A button", "menu/pressed.png"), 20, 350)
    place(ccui.CheckBox.create("menu/well.png", "menu/button.png"), 175, 352)
    place(ccui.ImageView.create("menu/well.png"), 20, 310, (180, 20), True)
    place(ccui.LoadingBar.create("menu/button.png", 60), 20, 310, (180, 20), True)
    slider = ccui.Slider.create()
    slider.loadBarTexture("menu/well.png")
    slider.loadSlidBallTextureNormal("menu/button.png")
    place(slider, 20, 276, (180, 10), True).setPercent(30)
    text = place(ccui.Text.create("A #Ytext#n with markup", FONT, 16), 20, 190)
    text.setRichMode(True)

    place(ccui.ImageView.create("menu/well.png"), 20, 226, (180, 28), True)
    field, typing = place(ccui.TextField.create("Your name", FONT, 14), 28, 226, (164, 28)), []
    field.setTextVerticalAlignment(cc.TEXTVALIGNMENT_CENTER)
    field.addEventListener(lambda sender, event: typing.append(event))
    rich, links = place(ccui.RichText.create(LINK, FONT, 16, cc.Size(250, 0)), 300, 260), []
    rich.setTouchEnabled(True)
    rich.getElement(2).setTouchEnabled(True)
    rich.addElementTouchEventListener(lambda element, touch, event: links.append((element.getLinkUrl(), event.getEventCode())))

    yield look()  # drawing updates the layout; several logic frames may pass before the next one
    yield click(100, 240)
    post(*[(258, ord(letter), 0) for letter in "Ada"] + [(256, 8, 0), (258, 8, 0), (257, 8, 0)])
    yield
    yield
    print "typed:", field.getString()

    top = lists[0].getInnerContainer().getPositionY()
    yield mouse(DOWN, 90, 92)
    yield mouse(MOVE, 90, 142)
    yield mouse(UP, 90, 142)
    print "field:", typing
    print "after a drag:", touches, lists[0].getInnerContainer().getPositionY() == top + 50
    seen = yield look()
    print "cut off:", seen.at(30, HEIGHT - 172) == seen.at(10, HEIGHT - 172) != seen.at(30, HEIGHT - 168)
    del touches[:]
    yield click(90, 142)
    print "after a click:", touches

    label = [node for node in rich.getVirtualRenderer().getChildren() if node.getUserObject() is rich.getElement(2)][0]
    spot = label.convertToWorldSpace(cc.Vec2(10, 10))
    yield click(int(spot.x), int(spot.y))
    print "link:", links

    yield mouse(DOWN, 240, 60)
    for y in range(70, 260, 10):
        yield mouse(MOVE, 240, y)
    yield mouse(UP, 240, 250)
    yield mouse(DOWN, 600, 90)
    yield mouse(MOVE, 560, 90)
    yield playing.save("gallery.png")
    yield mouse(UP, 560, 90)


def layouts():
    """Loads the props' menu when its textures are no longer in memory."""
    def show(name):
        scene.removeAllChildren()
        root = cc.CSLoader.createNode(name)
        root.setPositionY(HEIGHT)
        scene.addChild(root)
        return root

    scene.removeAllChildren()
    yield look()
    cc.Director.getInstance().purgeCachedData()
    cc.CSLoader.setIsLoadTexture(False)
    cc.CSLoader.setLoadTextureLimit(1, 0)
    panel = show("menu/menu.json").getChildByName("panel")
    print "waiting:", (yield look()).at(25, 130)
    cc.CSLoader.setLoadTextureLimit(1, 1)
    arrived = playing.Wait()
    last = ccui.ImageView.create()
    panel.addChild(last)
    last.setVisible(False)
    last.setLoadCallback(arrived)
    last.loadTexture("two.tga")
    yield arrived
    fresh = yield look()
    print "arrived:", fresh.box()

    cc.CSLoader.addPreloadNodeToCache("menu/menu.csb")
    root, clicked = show("menu/menu.csb"), playing.Wait()
    print "a clone looks the same:", (yield look()) == fresh
    cc.EventDispatcher.getInstance().addCustomEventListener("hover", clicked)
    yield click(100, HEIGHT - 228)
    print "clicked:", len(clicked.calls)

    timeline = root.runAction(cc.CSLoader.createTimeline("menu/menu.csb"))
    timeline.gotoFrameAndPause(10)
    print "on its way:", (yield look()).box()
    timeline.gotoFrameAndPlay(10, False)
    while timeline.isPlaying():
        yield
    print "at frame %d:" % timeline.getCurrentFrame(), (yield look()) == fresh


def scenario():
    global scene
    scene = cc.Scene.create()
    cc.Director.getInstance().replaceScene(scene)
    yield
    yield images()
    yield composites()
    yield gallery()
    yield layouts()


def init(argument):
    pass


def start():
    playing.play(scenario())
