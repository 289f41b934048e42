"""Plays the sample scene by scene, with one step per frame, and tells the meter when a scene begins."""
import ctypes
import itertools
import math
import traceback

import game3d
import render
from math3d import vector

import desktop
import player

meter = ctypes.CDLL("libScenario.Native.so")  # the same library that the client has loaded


def frames(seconds):
    return xrange(int(60 * seconds))


def keep(key, seconds):
    desktop.post((player.KEY_DOWN, key, 0))
    for frame in frames(seconds):
        yield
    desktop.post((player.KEY_UP, key, 0))


def start():
    for step in player.begin():
        yield
    for frame in frames(2):
        yield


def walk():
    import hero, valley
    for goal in vector(3, 0, 3), vector(-6, 0, 12):
        hero.walk_to(valley.on_ground(goal))
        while hero.path:
            yield


def turn():
    import view
    for step in keep(player.RIGHT, 4):
        yield
    for step in keep(player.LEFT, 4):
        yield
    for notches in 20, -20:
        view.zoom(notches)
        for frame in frames(0.5):
            yield


def fight():
    """Blows up the crates. The last explosion also knocks the hero over."""
    import crates, hero, valley
    for step in player.begin():
        yield
    for distance in 4, 1:
        crate = crates.crates[0][0]
        hero.place(crate.position - vector(distance, 0, distance))
        for frame in frames(1):
            yield
        player.click(*player.on_screen(crate.position))
        for frame in frames(1):
            yield
    hero.knock_over(vector(0, 60, -60))
    while hero.hero.physics_enable:
        yield


def use_menu():
    import menu
    for on in True, False, True:
        for name in menu.STAGES + ("music",):
            menu.switch(name, on)
            for frame in frames(0.1):
                yield
    for time in range(2):
        for step in keep(ord("M"), 0.2):
            yield


def watch_film():
    import cinema, hero
    hero.place(vector(7, 0, 14))
    for frame in frames(1):
        yield
    cinema.player.open(cinema.VIDEO)
    cinema.player.start()
    for frame in frames(2):
        yield


def resize():
    for size in (400, 260), (320, 240):
        for step in player.resize(*size):
            yield
        for frame in frames(0.5):
            yield


def load_again():
    player.load_anew()
    for step in start():
        yield


def try_new_things():
    """Shows, one after the other, things that no frame has drawn before."""
    import hero, valley
    hero.hero.receive_shadow = False
    for frame in frames(0.3):
        yield
    for stage in "glow", "halo", "smooth_outline":
        render.set_post_process_active(stage, True, 0)
        render.set_post_process_active(stage, True, 1)
        for frame in frames(0.3):
            yield
    for name in "OUTLINE", "SMOOTH_OUTLINE", "GLOW", "HALO", "XRAY", "EMPHASIZE", "PLANE_SHADOW_SHADER":
        for model in hero.hero, valley.scene.get_model("screen"):
            model.show_ext_technique(getattr(render, "EXT_TECH_" + name), True)
            for frame in frames(0.3):
                yield


def gather():
    """Adds a hero in each frame. All of them walk."""
    import valley, world
    for index in range(100):
        other = world.model("hero/hero.gim", valley.scene)
        other.position = valley.on_ground(vector(index % 10 - 5, 0, 3 + index // 10))
        other.play_animation("walk")
        yield
    for frame in frames(1):
        yield


def conjure():
    """Starts a hundred effects in one frame."""
    import valley, world
    for index in range(100):
        fire = world.sfx("camp/fire.sfx", scene=valley.scene)
        fire.position = valley.on_ground(vector(index % 10 - 5, 0, 3 + index // 10))
    for frame in frames(2):
        yield


def tell():
    """Changes six texts in the system's font in each frame."""
    import menu
    labels = [menu.cc.Label.createWithSystemFont("", "Arial", 16) for row in range(6)]
    for row, label in enumerate(labels):
        label.setPosition(160, 30 + 30 * row)
        menu.root.addChild(label)
    for frame in frames(2):
        for row, label in enumerate(labels):
            label.setString("%d points in row %d" % (frame * 7, row))
        yield
    for label in labels:
        label.removeFromParent()


def travel():
    """Moves the hero to the other ends of the terrain."""
    import hero, valley
    for corner in range(8):
        place = vector(40 * math.sin(corner), 0, 40 * math.cos(corner))
        hero.place(place)
        valley.scene.viewer_position = place
        for frame in frames(0.5):
            yield


GAMES = {
    "sample": [("start", start), ("walking", walk), ("turning", turn), ("fighting", fight), ("menu", use_menu),
               ("film", watch_film), ("new window size", resize), ("second loading", load_again)],
    "larger": [("start", start), ("new things", try_new_things), ("a hundred heroes", gather),
               ("a hundred effects", conjure), ("six labels", tell), ("turning", turn), ("travelling", travel),
               ("second loading", load_again)],
}


def steps(game):
    for name, scene in GAMES[game]:
        meter.hitches_begin(name)
        for step in scene():
            yield
    meter.hitches_save("frames.txt")


def play(game, start):
    """Returns a function that starts the sample with an automatic player."""
    def start_and_play():
        start()
        logic, played = render.logic, steps(game)

        def step():
            logic()
            try:
                if next(played, "over") == "over":
                    game3d.exit()
            except Exception:
                print "[ERROR] " + traceback.format_exc()
                game3d.exit()
        render.logic = step
    return start_and_play
