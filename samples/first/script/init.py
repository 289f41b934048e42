# -*- coding: utf-8 -*-
# The client calls these two: init once all modules stand, start when the first frame is due.
import render

help_line = None


def init(argument):
    pass


def start():
    global help_line  # a text shows for as long as somebody holds it
    print("Welcome to Kivo.")
    font = render.create_font("help", "DejaVu Sans", 11, True)
    font.shadow = True
    help_line = render.text("Arrow keys walk  ·  the mouse points  ·  its wheel zooms  ·  Escape ends", 0xffe8e4d8)
    help_line.set_font("help")
    place_help(*render.get_viewport_size())


def place_help(width, height):
    if help_line:
        help_line.set_coord(((width - help_line.size[0]) / 2, height - 2 * help_line.size[1]))
