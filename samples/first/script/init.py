# Start reading here. The client calls two functions of this module: init() when its own modules are ready, and start()
# before the first frame. Then read the game's modules in the order of these imports.
import game3d
import render

import valley
import hero
import view
import crates
import cinema
import sounds
import menu


# Loads the plug-ins. Their modules can only be imported after that, so the game imports them inside functions.
def init(argument):
    for plugin in "world", "detour", "collision", "kvmedia", "zidaruz":
        game3d.load_plugin(plugin + ".dll")


def start():
    print("Welcome to the valley.")
    game3d.show_render_info(False)
    enter()
    menu.show(*render.get_viewport_size())
    render.logic = step  # the client calls step() from now on, 60 times per second


def enter():
    scene = valley.enter()
    hero.enter(scene)
    view.enter(scene)
    crates.enter(scene)
    cinema.enter(scene)
    sounds.enter(scene)


def step():
    seconds = game3d.get_frame_delta() / 1000.0
    valley.step()
    menu.step()  # before the others, so that an error in them does not leave the screen black
    hero.step(seconds * game3d.get_global_speed_rate())  # as fast as his animations
    view.step(seconds)
    crates.step()
    cinema.step()
    sounds.step()
