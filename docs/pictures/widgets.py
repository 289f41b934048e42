from init import look, on_ground, run, take, wait

FONT, CREAM = "DejaVu Sans", (255, 242, 216)


def place(widget, x, y, width=0, height=0, parent=None):
    """Places the bottom left corner of the widget at this position."""
    if width:
        if hasattr(widget, "setScale9Enabled"):
            widget.setScale9Enabled(True)
        widget.ignoreContentAdaptWithSize(False)
        widget.setContentSize(cc.Size(width, height))
    widget.setAnchorPoint(cc.Vec2(0, 0))
    widget.setPosition(x, y)
    (parent or ui).addChild(widget)
    return widget


def write(words, x, y, font=FONT, size=13, color=CREAM):
    text = place(ccui.Text.create(words, font, size), x, y)
    text.setTextColor(cc.Color4B(*color + (255,)))
    return text


def name(words, x, y):
    write(words, x, y, "DejaVu Sans Mono", 12, (150, 200, 190))


def make_button(title):
    button = ccui.Button.create("menu/button.png", "menu/pressed.png")
    button.setTitleFontName(FONT)
    button.setTitleFontSize(13)
    button.setTitleText(title)
    return button


def begin(red, green, blue):
    ui.removeAllChildren()
    place(cc.LayerColor.create(cc.Color4B(red, green, blue, 255), 800, 600), 0, 0)


def first():
    """The page's list, after a click on its last item."""
    look((0.2, 1.9, -3.4), (-1.1, 0.75, 4.6), 36)
    hero.position = on_ground(-0.4, 0, 4)
    hero.rotate_y(2.3)
    run("choice = ccui.ListView.create()")
    choice.setPosition(217, 196)
    choice.getItem(2).setHighlighted(True)
    hero.play_animation("run")
    yield wait(0.3)
    yield take("widgets-list.jpg", 400, 240)


def controls():
    begin(32, 30, 40)
    left, middle, right, top = 100, 310, 520, 355
    for x, words in (left, "Button"), (middle, "pressed"), (right, "disabled and gray"):
        name(words, x, top + 37)
        button = place(make_button("Play"), x, top, 180, 30)
        button.setHighlighted(x == middle)
    button.setGLProgram(cc.GLProgramCache.getInstance().getGLProgram("ShaderPositionTextureColorGray_noMVP"))
    top -= 78
    for x, ticked in (left, False), (middle, True):
        name("CheckBox", x, top + 31)
        place(ccui.CheckBox.create("menu/off.png", "menu/on.png"), x, top).setSelected(ticked)
        write("Music", x, top + 4)
    name("Slider", right, top + 31)
    slider = ccui.Slider.create()
    slider.loadBarTexture("menu/button.png")
    slider.loadSlidBallTextureNormal("menu/pressed.png")
    place(slider, right, top + 7, 180, 10).setPercent(60)
    top -= 78
    name("LoadingBar", left, top + 31)
    place(ccui.ImageView.create("menu/button.png"), left, top + 2, 180, 20)
    place(ccui.LoadingBar.create("menu/pressed.png", 60), left, top + 2, 180, 20)
    name("Text", middle, top + 31)
    write("The valley", middle, top, size=18)
    name("TextField", right, top + 31)
    place(ccui.ImageView.create("menu/button.png"), right, top - 2, 180, 26)
    place(ccui.TextField.create("Your name", FONT, 13), right + 8, top - 2, 164, 26).setTextVerticalAlignment(1)
    yield take("widgets-controls.png", 640, 240)


def panels():
    begin(32, 30, 40)
    for index, kind in enumerate(("VBox", "HBox", "RelativeBox")):
        x = 100 + 210 * index
        name(kind, x, 378)
        panel = place(ccui.Layout.create(), x, 216, 180, 152)
        panel.setBackGroundColorType(cc.BACKGROUNDCOLORTYPE_SOLID)
        panel.setBackGroundColor(cc.Color3B(60, 54, 74))
        panel.setLayoutType(index + 1)
        for number in range(1, 4 if index < 2 else 10):
            button = make_button(str(number))
            button.setScale9Enabled(True)
            button.setContentSize(cc.Size(44, 32))
            if index < 2:
                parameter = ccui.LinearLayoutParameter.create()
                parameter.setMargin(ccui.Margin(8, 8, 0, 0))
            else:
                parameter = ccui.RelativeLayoutParameter.create()
                parameter.setAlign(number)
            button.setLayoutParameter(parameter)
            panel.addChild(button)
    yield take("widgets-panels.png", 640, 204)


def rich():
    begin(62, 66, 84)
    rows = ("<size=20>The</size> valley", "<color=FF8000FF>The</color> valley", "<outline=2 color=A03000FF>The</outline> valley",
            "<shadow>The</shadow> valley", "<u>The</u> valley", '<img="menu/pressed.png" scale=0.8> valley')
    for index, row in enumerate(rows):
        y = 386 - 35 * index
        name(row, 100, y)
        place(ccui.RichText.create(row, FONT, 16, cc.Size(180, 0)), 520, y - 3)
    yield take("widgets-rich.png", 640, 240)


PICTURES = first, controls, panels, rich
