# Frames follow each other without pauses. A second window opens, and the first one grows. The game must get the resize
# event before it draws again. Then it takes a screenshot, and the client is told to quit while it is drawing.
import game3d
import render
from math3d import vector

frame = 0
told = 160, 120


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff203040, 0xffffffff
    scene.create_camera(True)
    world.model("yard/crate.gim", scene).position = vector(0, 0, 6)
    world.set_active_scene(scene)
    render.logic, render.render = logic, draw


def logic():
    global frame, second
    frame += 1
    if frame == 15:
        second = game3d.added_window(None)
        game3d.set_window_size(400, 300, 32, game3d.WINDOW_TYPE_NORMAL)


def draw():
    assert game3d.get_window_size()[:2] == told
