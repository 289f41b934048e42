"""A UI window is open above the game. Buttons and keys are pressed and released at random, while the window opens,
closes, is disabled and gets new rows. Either the UI or the game must get each press, and then also its release."""
import random

import game
import game3d
import playing
from desktop import post, words
from game import LETTER

game3d.load_plugin("zidaruz.dll")
from zidaruz import cc, ccui

LEFT, RIGHT, ESCAPE = 1, 2, 27
ACTIONS = [LEFT, RIGHT, LETTER, "move"] * 3 + [ESCAPE, "open"] * 2 + ["refill", "switch"]
MOVE, DOWN = 512, {LEFT: (513, 1), RIGHT: (516, 1), ESCAPE: (256, 4)}  # window message, game event; +1 for the release
SCREEN_HEIGHT = 240
X, Y, WIDTH, HEIGHT = 60, 40, 200, 160  # of the window, from the bottom left
dice = random.Random(7)
touched = []  # widgets that have received a touch event


def on_touch(widget, kind):
    touched.append(widget)
    if kind == 0 and isinstance(widget, ccui.Button):  # like a menu that closes when an item is pressed
        window.setVisible(dice.random() < 0.7)


def make_touchable(widget, width, height):
    widget.ignoreContentAdaptWithSize(False)
    widget.setContentSize(cc.Size(width, height))
    widget.setTouchEnabled(True)
    widget.addTouchEventListener(on_touch)
    return widget


def refill():
    rows.removeAllItems()
    for number in range(6):
        rows.pushBackCustomItem(make_touchable(ccui.Button.create(), 180, 40))


def close(code, event):
    if code == cc.KEYCODE_KEY_ESCAPE and window.isVisible():
        window.setVisible(False)
        event.stopPropagation()


def build():
    global window, rows, field
    window = make_touchable(ccui.Layout.create(), WIDTH, HEIGHT)
    window.setPosition(X, Y)
    rows = make_touchable(ccui.ListView.create(), WIDTH, HEIGHT / 2)
    field = make_touchable(ccui.TextField.create("Search", "DejaVu Sans", 12), WIDTH, HEIGHT / 2)
    field.setAnchorPoint(cc.Vec2(0, 0))
    field.setPosition(0, HEIGHT / 2)
    for widget in rows, field:
        window.addChild(widget)
    refill()
    scene = cc.Scene.create()
    scene.addChild(window)
    cc.Director.getInstance().replaceScene(scene)
    keys = cc.EventListenerKeyboard.create()
    keys.setOnKeyPressedCallback(close)
    cc.EventDispatcher.getInstance().addEventListenerWithFixedPriority(keys, 1)
    game.is_typing = field.isAttachedWithIME


def send(message, place, held):
    if message < 512:
        return post((message, ESCAPE, 1 | (ESCAPE in held) << 30))  # key repeat
    buttons = sum(button for button in (LEFT, RIGHT) if button in held)
    post((message, buttons, words(place[0], SCREEN_HEIGHT - place[1])))


def scenario():
    build()
    place, held = (5, 5), {}  # buttons and keys that are down, and whether the UI got the press
    dragging, dragged = None, []  # the button that the UI follows, and the widget that gets its events, while it exists
    wrong, seen = [], set()
    yield
    yield
    for turn in range(1000):
        del game.heard[:], touched[:]
        text = field.getString()
        is_open = window.isVisible() and window.isEnabled()
        world, widgets, begins = [], [], False  # who must get the event; the first widget that gets a touch keeps it
        what = dice.choice(ACTIONS)
        if what == "move":
            place = dice.randrange(5, 320, 10), dice.randrange(5, 240, 10)
            send(MOVE, place, held)
            widgets = dragged
        elif what == "open":
            window.setVisible(True)
            window.setEnabled(True)
        elif what == "switch":
            window.setEnabled(not window.isEnabled())
        elif what == "refill":
            refill()
            dragged = [widget for widget in dragged if widget in (window, rows, field)]
        elif what == LETTER:
            post((256, LETTER, 1), (258, ord("a"), 1), (257, LETTER, 1))
        elif what in held:
            message, heard_as = DOWN[what]
            if what == ESCAPE and dice.random() < 0.5:
                is_taken = held[what]
            else:
                message, heard_as, is_taken = message + 1, heard_as + 1, held.pop(what)
            send(message, place, held)
            world = [] if is_taken else [(heard_as, what)]
            if what == dragging:
                widgets, dragging, dragged = dragged, None, []
        else:
            message, heard_as = DOWN[what]
            if what == ESCAPE:
                is_taken = window.isVisible()
            else:
                is_over = is_open and X < place[0] < X + WIDTH and Y < place[1] < Y + HEIGHT
                begins = is_over and not dragging
                dragging = what if begins else dragging
                is_taken = dragging is not None
            send(message, place, held)
            held[what] = is_taken
            world = [] if is_taken else [(heard_as, what)]
        yield
        yield
        if begins:
            widgets = dragged = touched[:1] or ["some widget"]
        if what == LETTER:
            is_taken = is_open and field.getString() == text + "a"
            world = [] if is_taken else [(4, LETTER), (5, LETTER)]
        if (game.heard, touched) != (world, widgets):
            wrong.append((turn, what, place, held, game.heard, world, touched, widgets))
            break
        if what in (LEFT, RIGHT, ESCAPE, LETTER):
            seen.add((what, is_taken))
    print "who was wrong:", wrong
    print "all has happened:", len(seen) == 8


def init(argument):
    pass


def start():
    playing.play(scenario())
