# Begin here. The client calls two functions of this module: init once all of its own modules stand, and start when the
# first frame is due. The imports are in the order in which the game's modules are best read.
import game3d
import render

import valley
import hero
import view
import crates
import cinema
import sounds
import menu


# What a plug-in brings can be imported from here on, and so only inside functions.
def init(argument):
    for plugin in "world", "detour", "collision", "kvmedia", "zidaruz":
        game3d.load_plugin(plugin + ".dll")


def start():
    print("Welcome to the valley.")
    game3d.show_render_info(False)
    enter()
    menu.show(*render.get_viewport_size())
    render.logic = step  # which the client calls from now on, 60 times a second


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
    menu.step()  # early, for a mistake in what follows would keep its curtain closed
    hero.step(seconds)
    view.step(seconds)
    crates.step()
    cinema.step()
    sounds.step()
