"""Simulates a reader who adds every example of the documentation to one game, that of docs/first-game.md. An example must run
without errors, and must not break the game: the objects of the first game still exist and are visible, its camera still moves in
a circle, and its button still works. Global names keep their values. If no function uses a name, it can get another value of the
same type."""
import dis
import math
import traceback
import types

import game3d
import playing
import render
from math3d import vector

import desktop
import first_game
import game

PLUGINS = "collision", "detour", "world2d", "physics2d", "kvmedia", "kvruvolive"
MODULES = "collision", "math3d", "media", "physics2d", "ruvolive", "world", "world2d", "zidaruz"
names = vars(first_game)


class Calls(object):
    """Replaces `render.logic`, `render.render`, or `render.post_world_render`. Calls the functions that the examples have
    set there, as the page "How do I ..." suggests."""
    def __init__(self, name):
        self.name, self.functions = name, []

    def __call__(self):
        for function in self.functions[:]:
            try:
                function()
            except Exception:
                self.functions.remove(function)
                traceback.print_exc()

    def adopt(self):
        function = getattr(render, self.name, None)
        if function is not self:
            self.functions += [function] if function else []
            setattr(render, self.name, self)


calls = [Calls(name) for name in ("logic", "render", "post_world_render")]
errors = []    # logged since the last example
excused = []   # expected errors of pages that need a missing service
reported = []
EXCUSES = {
    "live-streams": "Load video error",
    "streaming-bridge": "Ruvo",
}


def begin(examples):
    """Call this when the game has started. It continues while the examples are added."""
    global scenario
    for call in calls:
        call.adopt()
    playing.play(examples)
    scenario = render.logic
    calls[0].adopt()
    for name in MODULES:  # the examples do not contain these imports
        names[name] = __import__(name)
    exec "from math3d import matrix, vector2; from zidaruz import cc, ccui" in names
    names["ui"].retain()  # must survive if an example shows another scene
    game.on_error = game.on_warning = on_error


def on_error(text):
    errors.append(text)


def paste(page, path, made_here):
    """Adds the example to the end of init.py, or to game.py if it says so. Then checks that the game still works."""
    print "--", path
    excused.extend([EXCUSES[page]] if page in EXCUSES else [])
    with open(path) as text:
        example = text.read()
    before = dict((name, value) for name, value in names.items() if name not in made_here)
    try:
        exec compile(example, path, "exec") in vars(game) if "in the script game" in example else names
    except Exception:
        traceback.print_exc()
    made_here.update(name for name in names if name not in before)
    for name in taken(before):
        print "Complaint: %s takes away `%s`: %r is now %r" % (path, name, before[name], names.get(name))
        names[name] = before[name]
    for call in calls:
        call.adopt()
    for _ in range(3):
        yield
    unexpected = [error for error in errors if not any(excuse in error for excuse in excused)]
    print_problems(path, list(missing()) + unexpected)
    del errors[:]


def print_problems(path, problems):
    """Prints the problems that did not exist before this example."""
    global reported
    for problem in problems:
        if problem not in reported:
            print "Complaint:", path, problem
    reported = problems


def taken(before):
    """Yields names with a new value, if the type has changed, or if the old value is a function or used by one."""
    functions = [value for value in before.values() if isinstance(value, types.FunctionType)]
    used = set(name for function in functions for name in globals_of(function.func_code))
    for name, value in sorted(before.items()):
        if names.get(name) is not value and value is not None:
            is_number = isinstance(value, (int, float))  # for example a loop variable
            if name in used or value in functions or not is_number and type(names.get(name)) is not type(value):
                yield name


def globals_of(code):
    """Yields the global names that the code reads."""
    at = 0
    while at < len(code.co_code):
        operation = ord(code.co_code[at])
        if dis.opname[operation] == "LOAD_GLOBAL":
            yield code.co_names[ord(code.co_code[at + 1]) + 256 * ord(code.co_code[at + 2])]
        at += 3 if operation >= dis.HAVE_ARGUMENT else 1


def missing():
    """Yields a description of everything that the first game has made and that has changed. Restores some of it."""
    scene, camera, hero, ui = [names[name] for name in ("scene", "camera", "hero", "ui")]
    director = names["cc"].Director.getInstance()
    if names["world"].get_active_scene() is not scene:
        yield "shows another scene"
        names["world"].set_active_scene(scene)
    if scene.active_camera is not camera:
        yield "looks through another camera"
        scene.active_camera = camera
    if director.getRunningScene() is not ui:
        yield "shows another UI"
        director.replaceScene(ui)
    if not all(names[name].valid and names[name].get_scene() is scene for name in ("sun", "ground", "hero")):
        yield "ends what the first game has made"
        return
    suns = [value for value in names.values() if isinstance(value, names["world"].light) and value.type == names["sun"].type]
    if len(set(sun for sun in suns if sun.valid and sun.get_scene() is scene)) > 1:
        yield "makes a second sun"
    angle = names["angle"]
    if (camera.world_position - vector(math.sin(angle), -0.3, math.cos(angle)) * -6).length > 0.01:
        yield "holds the camera at %s" % camera.world_position
    for model in scene.get_models():
        if model not in (hero, names["ground"]) and (model.position - hero.position).length < 0.3:
            yield "puts %s where the hero stands" % model.get_file_path()


def press_button(page):
    """Presses the game's button, and checks that its function is called."""
    heard, names["knock"] = names["knock"], playing.Wait()
    place = desktop.words(80, render.get_viewport_size()[1] - 36)
    for message in (0x200, 0, place), (0x201, 1, place), (0x202, 0, place):
        desktop.post(message)
        yield
        yield
    if not names["knock"].calls:
        print "Complaint:", page, "keeps the button from knocking"
    names["knock"] = heard


def show(promise):
    """Checks what a page says about its examples, while the game is paused. If the function has the parameter `stage`, it
    gets a scene that only contains a crate in front of the camera `view`. Without the parameter `ui`, the UI is hidden."""
    import world
    from zidaruz import cc
    print "--", promise.__name__
    asked = promise.func_code.co_varnames[:promise.func_code.co_argcount]
    scene, hero, director = names["scene"], names["hero"], cc.Director.getInstance()
    held = [call.functions for call in calls]
    for call in calls:
        call.functions = [function for function in call.functions if function is scenario]
    values = scene.background_color, scene.ambient_color, hero.transformation
    overlays = [value for value in names.values() if type(value).__name__ in ("text", "canvas") and value.visible]
    for overlay in overlays:
        overlay.visible = False
    arguments = dict(vars(game), **names)
    places = [(node, node.getPosition()) for node in names["ui"].getChildren()]
    for node, place in places:
        node.retain()  # the coin of the page on the UI removes itself after two seconds
    if "stage" in asked:
        arguments.update(set_stage(world))
    if "ui" not in asked:
        director.pushScene(cc.Scene.create())
    yield promise(**arguments)
    if "ui" not in asked:
        director.popScene()
    world.set_active_scene(scene)
    scene.active_camera = names["camera"]
    scene.background_color, scene.ambient_color, hero.transformation = values
    hero.visible = True
    for overlay in overlays:
        overlay.visible = True
    for node, place in places:
        node.setVisible(True)
        node.setPosition(place)
        node.release()
    for call, functions in zip(calls, held):
        call.functions = functions
        setattr(render, call.name, call)
    yield
    del errors[:]  # some promises are about errors


def set_stage(world):
    stage = world.scene()
    stage.background_color = 0xff203040
    view = stage.create_camera(True)
    view.set_placement(vector(0, 0.5, -6), vector(0, 0, 1), vector(0, 1, 0))
    world.set_active_scene(stage)
    return {"stage": stage, "view": view, "crate": world.model("camp/crate.gim", stage)}
