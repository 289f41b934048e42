# 8. Input. The client calls these functions. You can leave out those that you do not need.
import game3d

import crates
import hero
import menu
import valley
import view

# Values of `message` in on_mouse_msg and on_key_msg.
BUTTON_DOWN, KEY_UP = 1, 5

# Key codes. Letters and digits have the code of the upper-case character, such as ord("M").
ESCAPE = 27

mouse = 0, 0


def on_key_msg(message, key):
    if message != KEY_UP:  # while a key is held down, the client reports its press again and again
        return
    if key == ord("M"):
        menu.show_or_hide()
    if key == ESCAPE:
        game3d.exit()


# Called when the mouse moves, and before each on_mouse_msg. The position is in pixels from the top left.
def set_mouse_pos(x, y):
    global mouse
    mouse = x, y


def on_mouse_msg(message, button):
    if message == BUTTON_DOWN and not crates.blow_up(*mouse):
        goal = valley.find_ground(*mouse)
        if goal:
            hero.walk_to(goal)


# `delta` is 120 for each notch of the wheel, and positive if it turns away from the player.
def on_mouse_wheel(message, delta, modifiers):
    view.zoom(delta / 120.0)


def on_window_resize(width, height):
    view.resize(width, height)
    menu.resize(width, height)


def on_exit():
    print("Good-bye.")
