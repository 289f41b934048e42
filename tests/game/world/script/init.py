import signal

import game3d
import playing
import render
from math3d import vector
from playing import Wait, look, show

game3d.load_plugin("world.dll")
import world


def stage(color):
    scene = world.scene()
    scene.background_color = color
    scene.create_camera(True).set_perspect(90, 1.5)
    return scene


def backgrounds():
    red = stage(0xffff0000)
    for scene in red, stage(0xff0000ff), None, red:
        world.set_active_scene(scene)
        seen = yield look()
        print "the window shows", ", ".join("%06x" % color for color in set(seen.pixels))


def targets():
    green = stage(0xff00ff00)
    texture = render.texture.create_empty(16, 8, render.PIXEL_FMT_A8R8G8B8, True)
    target = render.create_render_target(texture)
    render.render = lambda: green.render(target)
    seen = yield look()
    print "aside: window %06x" % seen.at(0, 0)
    show("green.active_camera.world_to_screen(vector(0, 0, 5), target)")

    # Invalid render targets, an empty viewport, and a scene that is deleted while its draw is queued.
    def render_wrongly():
        green.render(200)
        green.render(target, (-5, -5, 0, -1, 2, float("nan")), True)
        doomed = stage(0xffffffff)
        doomed.render(target)
        doomed.destroy()
    render.render = render_wrongly
    seen = yield look()
    print "careless: window %06x" % seen.at(0, 0)
    del render.render
    render.release_render_target(target)


def screen():
    camera = world.get_active_scene().active_camera
    camera.position = vector(0, 0, -8)
    for point in "0, 0, 0", "3.1, 2.1, 0", "-12.9, 0, 0", "0, 0, -9":
        show("camera.world_to_screen(vector(%s))" % point)
    near, way = camera.screen_to_world(80, 16)
    print "the ray: %.1f %.1f %.1f, %.0f %.0f %.0f" % (near.x, near.y, near.z, way.x, way.y, way.z)
    yield


def gizmo():
    scene = world.get_active_scene()
    scene.gizmo_set_scale(0.8)
    scene.gizmo_set_visible(0, True)
    scene.gizmo_update(0, 64)
    show("[world.get_active_scene().gizmo_snap_test(0, x, 32) for x in 5, 60]")
    seen = yield look()
    print "the caught axis is lit:", 0xffff00 in seen.pixels
    scene.gizmo_start_dragging(0, 60, 32)
    place = vector(1, 1, 1) * scene.gizmo_do_dragging(0, 68, 32)
    print "dragged to %.1f %.1f %.1f" % (place.x, place.y, place.z)
    scene.gizmo_end_dragging(0)
    scene.gizmo_set_visible(0, False)


def journey():
    class Lamp(world.light):
        pass

    lamp = Lamp(world.LIGHT_TYPE_POINT, world.get_active_scene())
    lamp.colour = "green"
    arrival = Wait()
    lamp.move_to(vector(10, 0, 0), 0.2, arrival, "home")
    del lamp
    lamp, place = yield arrival
    print "the %s lamp is %s at %.1f" % (lamp.colour, place, lamp.position.x)


def loading():
    show("world.create_res_object('bark.mtg').state")
    show("world.create_res_object('none.mtg')")
    loaded = Wait()
    task = world.create_res_object("bark.mtl", 0, game3d.ASYNC_HIGH, loaded, 7)
    resource, data = yield loaded
    show("resource, data, task.valid")


class Ghost(world.camera):
    """Deleted after the world. Its destructor then tries to create a scene."""

    def __del__(self, scene=world.scene, say=__import__("sys").stdout.write):
        try:
            scene()
        except RuntimeError, error:
            say("too late: %s\n" % error)


def scenario():
    for chapter in backgrounds, targets, screen, gizmo, journey, loading:
        yield chapter()

    # All of these still exist when the game ends.
    global scene, free, tasks
    scene, free = stage(0), world.light(world.LIGHT_TYPE_SPOT, None)
    world.camera().set_parent(free)
    ghost = Ghost(False, world.get_active_scene())
    ghost.move_to(vector(1e6, 0, 0), 0.001, len, scene.active_camera)
    signal.signal(signal.SIGUSR1, ghost.move_to)  # the interpreter keeps this reference until the very end
    tasks = [world.create_res_object("bark.mtg", 0, game3d.ASYNC_LOW) for count in range(200)]


def init(argument):
    game3d.load_plugin("world.dll")  # loads the plug-in a second time


def start():
    playing.play(scenario())
