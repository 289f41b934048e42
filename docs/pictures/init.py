# Creates the images of a page, whose name is the argument: runs the functions in PICTURES of PAGE.py. These show the examples of the
# page in the sample's valley. They can use the names that play.py of the first game has, such as `hero` and `every_frame`.
import os
import re

import game3d
import playing
import render
from math3d import vector

import valley

WIDTH, HEIGHT = 800, 600  # the window's
SECOND = 30  # frames

stage = None     # the module PAGE.py, here under this name
examples = None  # the code blocks of the page
parts = {}       # for each image, how many parts exist


def init(argument):
    global stage, examples
    set_speed(0)
    for plugin in "world", "zidaruz", "collision", "detour", "physics2d", "world2d", "kvmedia":
        game3d.load_plugin(plugin + ".dll")
    import stage
    with open("../../../docs/%s.md" % argument) as page:
        examples = re.findall(r"(?ms)^```\w+\n(.*?)^```", page.read())
    for example in examples:
        file = re.match(r".*<!-- ([\w/]+\.\w+) -->", example)
        if file:
            write(file.group(1), example)


def find(words):
    """Returns the only example that contains this text."""
    found, = [example for example in examples if words in example]
    return found


def run(words):
    exec find(words) in vars(stage)


def write(path, text):
    folder = os.path.dirname("res/" + path)
    if not os.path.isdir(folder):
        os.makedirs(folder)
    with open("res/" + path, "w") as file:
        file.write(text)


def start():
    global go_on
    stage.every_frame = []
    playing.play(story())
    go_on, render.logic = render.logic, step


def step():
    for function in stage.every_frame:
        function()
    go_on()


def story():
    import world
    from zidaruz import cc, ccui
    scene = valley.enter()
    camera = scene.create_camera(True)
    yield playing.until(lambda: scene.get_progress() == 1)
    scene.enable_render(True)
    for effect in scene.get_sfxes():  # they started while the terrain was loading
        effect.destroy()
    hero = world.model("hero/hero.gim", scene)
    hero.receive_shadow = True
    ui = cc.Scene.create()
    cc.Director.getInstance().replaceScene(ui)
    exec "import math, audio, game3d, render; from math3d import vector" in vars(stage)
    vars(stage).update(world=world, cc=cc, ccui=ccui, scene=scene, camera=camera, hero=hero, sun=scene.get_light("sun"), ui=ui,
                       ground=scene.get_model("screen"))  # any model will do: shadows fall on the terrain anyway
    for picture in stage.PICTURES:
        yield picture()


def set_speed(speed):
    game3d.set_global_speed_rate(speed)
    game3d.set_scene_delta_time(1000.0 / SECOND * speed)  # with 0, the speed of 0 decides


def wait(seconds):
    """Lets time pass. At all other times the world is paused, so that loading and saving do not change the images."""
    set_speed(1)
    for _ in range(int(SECOND * seconds)):
        yield
    set_speed(0)


def on_ground(x, y, z):
    return valley.on_ground(vector(x, 0, z)) + vector(0, y, 0)


def look(eye, at, angle):
    eye, at = on_ground(*eye), on_ground(*at)
    stage.camera.set_perspect(angle, float(WIDTH) / HEIGHT, 0.1, 400)
    stage.camera.set_placement(eye, at - eye, vector(0, 1, 0))


def label(words, left, bottom):
    cc = stage.cc
    text = cc.Label.createWithTTF(words, "DejaVu Sans Mono", 13)
    plate = cc.LayerColor.create(cc.Color4B(16, 20, 28, 200), text.getContentSize().width + 16, 22)
    plate.setPosition(left, bottom)
    text.setPosition(plate.getContentSize().width / 2, 11)
    plate.addChild(text)
    stage.ui.addChild(plate, 9)
    return plate


def take(name, width, height, words=None):
    """Saves the middle of the window, with the text in its corner. Parts with the same name become one image, from left to right."""
    left, top = (WIDTH - width) / 2, (HEIGHT - height) / 2
    plate = label(words, left, top) if words else None
    yield
    yield
    parts[name] = parts.get(name, 0) + 1
    taken = playing.Wait()
    render.save_screen_to_file_ex("%s.%d.png" % (name, parts[name]), width, height, float(left) / WIDTH, float(top) / HEIGHT,
                                  float(width) / WIDTH, float(height) / HEIGHT, render.IFF_PNG, True, taken)
    yield taken
    if plate:
        plate.removeFromParent()
