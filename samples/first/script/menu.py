# A panel in the top left corner: a field for your name, a list of skies, and a button that stops the camera.
# Its looks are in res/menu/menu.json and row.json, which the build compiles: flatc --binary layout.fbs menu.json
import flight
import overlay
import yard

MENU, ROW = "menu/menu.csb", "menu/row.csb"
INK, CHOSEN = (232, 228, 216), (255, 196, 92)

cc = None
root = name = skies = hover = None


def show(scene, height):
    global cc, root, name, skies, hover
    from zidaruz import cc  # there since init
    cc.CSLoader.addPreloadNodeToCache(ROW)  # each row is then a clone
    root = cc.CSLoader.createNode(MENU)
    scene.addChild(root)
    fit(height)
    name, skies, hover = map(root.getChildByName("panel").getChildByName, ["name", "skies", "hover"])

    name.addEventListener(lambda field, event: overlay.call_me(field.getString()))
    cc.EventDispatcher.getInstance().addCustomEventListener("hover", lambda event: hover_or_fly())
    for sky in yard.SKIES:
        row = cc.CSLoader.createNode(ROW)
        row.setTitleText(sky[0])
        skies.pushBackCustomItem(row)
    skies.addEventListenerListView(on_list)
    choose(0)

    entrance = root.runAction(cc.CSLoader.createTimeline(MENU))
    entrance.gotoFrameAndPlay(0, entrance.getDuration(), False)


def fit(height):
    if root:
        root.setPositionY(height)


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
