"""Simulates readers of the documentation. Each of them has made the game of docs/first-game.md, and has added all examples of one page
to it, as the page says."""
import imp
import sys

import game3d
import playing
import render
from math3d import vector

import desktop

MODULES = "collision", "media", "physics2d", "world2d", "zidaruz"  # for the functions that check examples
EXCUSED = "Load video error", "Ruvo"                               # errors of pages that need a service

sys.path.insert(0, "")  # will be the folder of the current game
ended = []              # the scripts of earlier games, because the engine still calls some of their functions
errors = []             # logged by the current game


def begin(scenario):
    global read_on
    playing.play(scenario)
    read_on = render.logic
    start("first-game")


def start(page):
    """Starts the game of a reader who has added the examples of this page."""
    global games_step
    end()
    sys.path[0] = "games/" + page
    script = sys.modules["init"] = imp.load_source("init of " + page, "games/%s/init.py" % page)
    games_step, script.step = script.step, step
    script.level = 1  # skips the title screen
    script.init("")
    script.start()
    import game
    game.on_error = game.on_warning = on_error


def end():
    """Removes what would disturb the next game."""
    if "play" not in sys.modules:
        return
    import zidaruz
    play = sys.modules.pop("play")
    ended.extend([play, sys.modules.pop("game")])
    for name, value in vars(play).items():
        if type(value).__name__ in ("text", "canvas", "video_player_textured", "player"):
            delattr(play, name)
    for hook in "render", "post_world_render":
        vars(render).pop(hook, None)
    game3d.cancel_all_delay_exec()
    zidaruz.clear_post_ui_process()
    zidaruz.cc.EventDispatcher.getInstance().removeAllEventListeners()


def on_error(text):  # the client calls only functions that are defined like this
    errors.append(text)


def step():
    try:
        games_step()
    finally:
        read_on()


def play(page):
    """Plays some frames, and checks that the first game still works."""
    print "--", page
    start(page)
    for _ in range(10):
        yield
    problems = [error for error in errors if not any(excuse in error for excuse in EXCUSED)]
    import play
    if hasattr(play, "knock"):  # page your-land has another game
        yield press_button(play, problems)
    problems.extend(broken(**vars(play)))
    for problem in problems:
        print "Complaint:", page, problem
    del errors[:]


def press_button(play, problems):
    place = desktop.words(80, render.get_viewport_size()[1] - 36)
    play.knock = playing.Wait()
    desktop.post((0x200, 0, place), (0x201, 1, place), (0x202, 0, place))
    for _ in range(3):
        yield
    if not play.knock.calls:
        problems.append("keeps the button from knocking")


def broken(scene, world, cc=None, ui=None, hero=None, sun=None, ground=None, **names):
    """Yields what the examples have taken away from the first game."""
    if world.get_active_scene() is not scene:
        yield "shows another scene"
    if ui and cc.Director.getInstance().getRunningScene() is not ui:
        yield "shows another UI"
    if not all(thing.valid and thing.get_scene() is scene for thing in (hero, sun, ground) if thing):
        yield "ends what the first game has made"


def show(page, promise):
    """Checks what a page says about its examples. If the function has the parameter `stage`, it gets a scene that only contains a crate
    in front of the camera `view`. Without the parameter `ui`, the UI is hidden. Without `every_frame`, the examples' functions for every
    frame are not called."""
    print "--", promise.__name__
    start(page)
    import game
    import play
    import world
    from zidaruz import cc
    yield
    asked = promise.func_code.co_varnames[:promise.func_code.co_argcount]
    if "every_frame" not in asked:
        del play.every_frame[:]
    arguments = dict((name, __import__(name)) for name in MODULES)
    arguments.update(vars(game), **vars(play))
    if "stage" in asked:
        arguments.update(set_stage(world))
    if "ui" not in asked:
        cc.Director.getInstance().replaceScene(cc.Scene.create())
    yield promise(**arguments)
    del errors[:]  # some promises are about errors


def set_stage(world):
    stage = world.scene()
    stage.background_color = 0xff203040
    view = stage.create_camera(True)
    view.set_placement(vector(0, 0.5, -6), vector(0, 0, 1), vector(0, 1, 0))
    world.set_active_scene(stage)
    return {"stage": stage, "view": view, "crate": world.model("camp/crate.gim", stage)}
