# Plays the sample with every key and with clicks all over the window, one step a drawn frame, and ends it with Escape.
import array
import itertools

import game3d
import render


def after(start, steps):
    def start_and_play():
        start()

        def step(*arguments):
            if next(steps, "over") != "over":
                render.save_screen_to_array(array.array("I", [0]), 1, 1, step)
        step()
    return start_and_play


def try_everything():
    import crates, game, robot, yard
    while yard.scene.get_progress() < 1:
        yield
    crate = yard.scene.active_camera.world_to_screen(crates.crates[0][0].position)
    for place in [crate] + [(across, down) for across in 40, 160, 280 for down in 20, 120, 220]:
        game.set_mouse_pos(*place)
        game.on_mouse_msg(game.BUTTON_DOWN, 0)
        yield
    for key in game.STEPS.keys() + [game.SPACE, ord("W"), ord("M"), ord("M"), game.SPACE, ord("K")]:
        game.on_key_msg(game.KEY_DOWN, key)
        yield
    for sky in yard.SKIES:
        yard.set_sky(*sky[1:])
        yield


def resize(width, height):
    game3d.set_window_size(width, height, 32, game3d.WINDOW_TYPE_NORMAL)
    while render.get_viewport_size() != (width, height):
        yield
    yield


def play():
    import game
    for step in itertools.chain(try_everything(), resize(400, 260)):
        yield
    game.on_key_msg(game.KEY_DOWN, game.ESCAPE)
