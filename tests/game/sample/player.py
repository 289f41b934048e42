# Plays the sample like a player, one step per drawn frame, and ends it with Escape.
import array
import itertools

import desktop
import game3d
import render
from math3d import vector


def after(start, steps):
    def start_and_play():
        render.set_sampler_filter(1, 8)  # some drivers took minutes to draw surfaces at a flat angle
        start()

        def step(*arguments):
            if next(steps, "over") != "over":
                render.save_screen_to_array(array.array("I", [0]), 1, 1, step)
        step()
    return start_and_play


MOUSE_MOVE, LEFT_DOWN, LEFT_UP, KEY_DOWN, KEY_UP = 0x200, 0x201, 0x202, 0x100, 0x101  # window messages
ESCAPE, LEFT, UP, RIGHT, DOWN = 27, 37, 38, 39, 40                                     # key codes


def click(x, y):
    """The game gets the click in the next frame."""
    place = desktop.words(int(x), int(y))
    desktop.post((MOUSE_MOVE, 0, place), (LEFT_DOWN, 1, place), (LEFT_UP, 0, place))


def on_screen(place):
    import view
    return view.camera.world_to_screen(place)


def begin():
    """Waits until everything is loaded, and goes to the start position. The clicks are aimed from there."""
    import crates, hero, view
    while not crates.crates or hero.hero.physics_enable:
        yield
    del hero.path[:]
    hero.place(vector(0.2, 0, 0))
    view.turn, view.tilt, view.distance = 0.0, 0.19, 6.5
    while (view.target - hero.hero.position).length > 0.01:
        yield


def try_everything():
    import crates, hero, menu, valley, view
    for step in begin():
        yield
    box = menu.panel.getChildByName("bloom")
    was_on = box.isSelected()
    click(76, 32)
    while box.isSelected() == was_on:
        yield
    print("A click on the menu stays there: %s" % (not hero.path))
    foot = render.texture("land/blades.png").get_data()[-64:]  # the bottom row
    print("The grass shows no foot above its tips: %s" % (max(foot) >> 24 == 0))

    goal = valley.on_ground(hero.hero.position + vector(1.4, 0, 1.5))
    click(*on_screen(goal))
    while not hero.path:
        yield
    game3d.set_global_speed_rate(0)
    position = hero.hero.position
    for _ in range(10):
        yield
    print("He waits while the world is paused: %s" % ((hero.hero.position - position).length == 0))
    game3d.set_global_speed_rate(1)
    while hero.path or (view.target - hero.hero.position).length > 0.01:  # otherwise the next click would miss
        yield
    print("He comes to where the player clicks: %s" % ((hero.hero.position - goal).length < 1))
    side = vector(3, 0, 0)
    for thing in valley.scene.get_models_in_group("autohide")[:4]:
        while len(valley.find_path(thing.position - side, thing.position + side)) < 3:
            yield
    print("His way leads round fire, tent and logs.")

    for crate, body in crates.crates:  # in a later round the crates are scattered, and may be hidden
        if valley.scene.pick(*on_screen(crate.position))[0] == crate:
            place = crate.position
            while (crate.position - place).length < 0.5:  # a crate that leans on others may need several hits
                click(*on_screen(crate.position))
                yield
            print("A crate tumbles.")
            break
    width, height = render.get_viewport_size()
    for across, down in itertools.product((0.6, 0.8, 0.97), (0.1, 0.5, 0.9)):
        click(width * across, height * down)
        yield

    for key in LEFT, UP, RIGHT, DOWN, ord("M"), ord("M"):
        for message in KEY_DOWN, KEY_UP:
            desktop.post((message, key, 0))
            yield
    for notches in 20, -20:
        view.zoom(notches)
        yield
    hero.knock_over(vector(0, 60, -60))
    for on in True, False:
        for name in menu.STAGES + ("music",):
            menu.switch(name, on)
            yield


def resize(width, height):
    game3d.set_window_size(width, height, 32, game3d.WINDOW_TYPE_NORMAL)
    while render.get_viewport_size() != (width, height):
        yield
    yield


def reload():
    import init, valley
    valley.scene.destroy()
    init.enter()


def play():
    for step in itertools.chain(try_everything(), resize(400, 260)):
        yield
    reload()
    for step in begin():
        yield
    print("The valley is there again.")
    desktop.post((KEY_UP, ESCAPE, 0))
