# What the client tells the game: functions that are not here are not called.
import sys

import cart
import crates
import init
import menu
import robot
import sounds
import overlay
import panel
import ways
import plate

# The first argument of on_key_msg and on_mouse_msg.
BUTTON_DOWN, BUTTON_UP, KEY_DOWN, KEY_UP = 1, 2, 4, 5

# Keys by their numbers; letters and digits by their upper-case codes, as in ord("W").
ESCAPE, SPACE, LEFT, UP, RIGHT, DOWN = 27, 32, 37, 38, 39, 40
STEPS = {LEFT: (-1, 0), RIGHT: (1, 0), UP: (0, -1), DOWN: (0, 1)}

place = 0, 0
mouse = 0, 0


def on_key_msg(message, key):
    global place
    if message != KEY_DOWN or menu.is_typing():
        return
    if key in STEPS:
        place = place[0] + STEPS[key][0], place[1] + STEPS[key][1]
        print("You stand at %d, %d." % place)
        overlay.walk_to(*place)
    if key == SPACE:
        menu.hover_or_fly()
    if key == ord("W"):
        robot.wave()
    if key == ord("K"):
        robot.knock_over()
    if key == ord("M"):
        sounds.mute_or_play()
    if key == ESCAPE:
        sys.exit()


# Comes before each message of the mouse.
def set_mouse_pos(x, y):
    global mouse
    mouse = x, y


def on_mouse_msg(message, button):
    if message == BUTTON_DOWN:
        print("You point at %d, %d." % mouse)
        if not crates.blast(*mouse):
            robot.walk_to(ways.find_ground(*mouse))


# 120 a notch, positive away from you.
def on_mouse_wheel(message, delta, modifiers):
    print("You look %s." % ("closer" if delta > 0 else "from afar"))


def on_window_resize(width, height):
    print("You see %d x %d pixels." % (width, height))
    init.place_help(width, height)
    overlay.fit(width, height)
    panel.fit(width, height)
    menu.fit(height)


def on_exit():
    robot.leave()
    cart.leave()
    crates.leave()
    plate.leave()
    sounds.end()
    print("Good-bye.")
