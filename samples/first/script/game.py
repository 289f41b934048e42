# 8. What the player does. The client calls these functions; those that are not here are not called.
import game3d

import crates
import hero
import menu
import valley
import view

# The first argument of on_key_msg and on_mouse_msg.
BUTTON_DOWN, KEY_DOWN = 1, 4

# Keys by their numbers; letters and digits by their upper-case codes, as in ord("M").
ESCAPE = 27

mouse = 0, 0


def on_key_msg(message, key):
    if message != KEY_DOWN:
        return
    if key == ord("M"):
        menu.show_or_hide()
    if key == ESCAPE:
        game3d.exit()


# Comes before each message of the mouse.
def set_mouse_pos(x, y):
    global mouse
    mouse = x, y


def on_mouse_msg(message, button):
    if message == BUTTON_DOWN and not crates.blast(*mouse):
        goal = valley.find_ground(*mouse)
        if goal:
            hero.walk_to(goal)


# 120 a notch, positive away from the player.
def on_mouse_wheel(message, delta, modifiers):
    view.zoom(delta / 120.0)


def on_window_resize(width, height):
    view.fit(width, height)
    menu.fit(width, height)


def on_exit():
    print("Good-bye.")
