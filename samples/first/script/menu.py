# A panel in the top left corner: a field for your name, a list of skies, and a button that stops the camera.
import flight
import overlay
import yard

FONT = "DejaVu Sans"
WIDTH, HEIGHT, MARGIN = 172, 236, 20  # points
INK, CHOSEN = (232, 228, 216), (255, 196, 92)

cc = ccui = None
panel = name = skies = hover = None


def show(scene, height):
    global cc, ccui, panel, name, skies, hover
    from zidaruz import cc, ccui  # there since init
    panel = ccui.Layout.create()
    panel.setContentSize(cc.Size(WIDTH, HEIGHT))
    panel.setBackGroundImage("menu/panel.png")
    panel.setBackGroundImageScale9Enabled(True)
    panel.setTouchEnabled(True)  # a click on it blasts no crate
    scene.addChild(panel)
    fit(height)

    place(stretch(ccui.ImageView.create("menu/well.png"), 148, 28), 12, 196)
    name = place(ccui.TextField.create("Your name", FONT, 13), 20, 196)
    name.setTextAreaSize(cc.Size(132, 28))
    name.setTextVerticalAlignment(cc.TEXTVALIGNMENT_CENTER)
    name.setMaxLength(10)
    name.addEventListener(lambda field, event: overlay.call_me(field.getString()))

    skies = place(ccui.ListView.create(), 12, 52)
    skies.setContentSize(cc.Size(148, 134))
    skies.setItemsMargin(4)
    skies.setBounceEnabled(True)
    for sky in yard.SKIES:
        skies.pushBackCustomItem(make_button("menu/row.png", sky[0], INK, 26))
    skies.addEventListenerListView(on_list)
    choose(0)

    hover = place(make_button("menu/button.png", "Hover", (10, 18, 28), 30), 12, 12)
    hover.addTouchEventListener(lambda button, kind: kind == cc.TOUCHEVENTTYPE_ENDED and hover_or_fly())


def stretch(widget, width, height):
    widget.setScale9Enabled(True)
    widget.setContentSize(cc.Size(width, height))
    return widget


def place(widget, left, bottom):
    widget.setAnchorPoint(cc.Vec2(0, 0))
    widget.setPosition(left, bottom)
    panel.addChild(widget)
    return widget


def make_button(picture, title, color, height):
    button = stretch(ccui.Button.create(picture, "menu/pressed.png"), 148, height)
    button.setTitleFontName(FONT)
    button.setTitleFontSize(13)
    button.setTitleColor(cc.Color3B(*color))
    button.setTitleText(title)
    return button


def fit(height):
    if panel:
        panel.setPosition(MARGIN, height - HEIGHT - MARGIN)


def is_typing():
    return name is not None and name.isAttachedWithIME()


def on_list(sender, event):
    if event == cc.LISTVIEW_EVENTTYPE_ON_SELECTED_ITEM_END:
        choose(skies.getCurSelectedIndex())


def choose(chosen):
    yard.set_sky(*yard.SKIES[chosen][1:])
    for index, row in enumerate(skies.getItems()):
        row.setTitleColor(cc.Color3B(*(CHOSEN if index == chosen else INK)))


def hover_or_fly():
    flight.hover_or_fly()
    hover.setTitleText("Hover" if flight.is_flying else "Fly")
