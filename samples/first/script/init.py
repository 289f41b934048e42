# -*- coding: utf-8 -*-
# The client calls these two: init once all modules stand, start when the first frame is due.
import game3d
import render

import campfire
import cart
import cinema
import crates
import dazzle
import flight
import menu
import overlay
import panel
import plate
import robot
import sounds
import yard

help_line = None


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("collision.dll")
    game3d.load_plugin("detour.dll")
    game3d.load_plugin("world2d.dll")
    game3d.load_plugin("zidaruz.dll")
    game3d.load_plugin("kvmedia.dll")


def start():
    global help_line  # a text shows for as long as somebody holds it
    print("Welcome to Kivo.")
    game3d.show_render_info(False)
    set_stage()
    sounds.begin()
    panel.show(*render.get_viewport_size())
    overlay.show(*render.get_viewport_size())
    menu.show(overlay.scene, render.get_viewport_size()[1])
    font = render.create_font("help", "DejaVu Sans", 10, True)
    font.shadow = True
    help_line = render.text("Arrows walk · a click blasts or calls · W waves · K knocks over · Space hovers · M mutes · Escape ends",
                            0xffe8e4d8)
    help_line.set_font("help")
    place_help(*render.get_viewport_size())


def set_stage():
    import world  # there since init
    scene = world.scene("meadow/meadow.scn")
    world.set_active_scene(scene)  # which keeps it
    yard.build(scene)
    crates.stack(scene)
    plate.show(crates.crates[0][0])
    cart.enter(scene)
    robot.enter(scene)
    campfire.kindle(scene)
    cinema.open_up(scene)
    dazzle.light_lamp(scene)
    flight.take_off(scene, scene.create_camera(True))


def place_help(width, height):
    if help_line:
        help_line.set_coord(((width - help_line.size[0]) / 2, height - 2 * help_line.size[1]))
