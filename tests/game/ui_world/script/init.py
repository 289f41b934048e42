import gc
import sys

import game3d
import playing
from math3d import vector
from playing import look, show

game3d.load_plugin("world.dll")
game3d.load_plugin("zidaruz.dll")
import world
import zidaruz
from zidaruz import cc, cc_space_object, render_step


def stage(color):
    scene = world.scene()
    scene.background_color = color
    camera = scene.create_camera(True)
    camera.set_perspect(90, 1.5)
    camera.position = vector(0, 0, -8)
    return scene


def patch(width=2, height=2):
    layer = cc.LayerColor.create(cc.Color4B(255, 255, 255, 255), width, height)
    cc.Director.getInstance().getRunningScene().addChild(layer)
    return layer


def pinned(scene, node):
    pin = cc_space_object()
    scene.add_object(pin)
    pin.bind_object = node
    return pin


def following():
    scene, label = stage(0xff000000), patch()
    pin = pinned(scene, label)
    show("pin, str(cc_space_object()), pin.bind_object is label")

    def place():
        return "%.0f, %.0f" % (label.getPositionX(), label.getPositionY())

    pin.position = vector(3, 2, 0)
    seen = yield look()
    print "follows:", place(), "shown in", seen.box()
    cc_space_object.set_screen_offset(10, -5)
    yield look()
    print "with an offset:", place()
    pin.position = vector(0, 0, -9)
    yield look()
    print "behind the camera:", place()

    cc_space_object.set_screen_offset(0, 0)
    view = cc.Director.getInstance().getOpenGLView()
    view.setDesignResolutionSize(192, 192, cc.RESOLUTIONPOLICY_NO_BORDER)
    pin.position = vector(3, 2, 0)
    del pin  # the scene keeps a reference to it
    gc.collect()
    yield look()
    print "in points:", place()
    view.setDesignResolutionSize(0, 0, cc.RESOLUTIONPOLICY_EXACT_FIT)
    label.removeFromParent()


def show_on(pin, *lines):
    for line in lines:
        show(line)


def camera_shake():
    """When the camera shakes, UI that is pinned to a mark must move with the mark."""
    scene, label = stage(0xff000000), patch()
    world.set_active_scene(scene)
    pin, mark = pinned(scene, label), world.primitives(scene)
    mark.set_color(0xffff0000)
    mark.create_poly4([((-1, 1, 0), (1, 1, 0), (1, -1, 0), (-1, -1, 0))])
    jolt = world.sfx("jolt.sfx", scene=scene)
    lefts, ways = [], []
    for _ in range(20):
        seen = yield look()
        lefts.append(seen.box()[0])
        ways.append(seen.pixels.index(0xffffff) % seen.width - lefts[-1])
    print "shaken:", max(lefts) - min(lefts) > 5, max(ways) - min(ways) < 2
    jolt.destroy()
    world.set_active_scene(None)
    label.removeFromParent()


def ends():
    scene, label = stage(0xff000000), patch()
    count = lambda: sys.getrefcount(label)
    free = count()
    pin = pinned(scene, label)
    pin.bind_object = label
    show_on(pin, "pin.bind_object = 1", "pin.visible", "cc_space_object(1)")
    sys.exc_clear()
    print "bound twice:", count() - free

    pin.remove_from_parent()
    del pin
    print "the script drops it:", count() - free
    for what in "its node", "its scene":
        pin = pinned(scene, label)
        pin.destroy() if what == "its node" else scene.destroy()
        print what, "goes:", count() - free
        show_on(pin, "pin.bind_object", "pin.bind_object = None", "repr(pin)")

    scene = stage(0xff000000)
    pin = pinned(scene, label)
    label.removeFromParent()
    yield look()
    yield look()
    show("pin.bind_object")


def steps():
    under, left, right = stage(0xff0000ff), stage(0xffff0000), stage(0xff00ff00)
    print "indices:", [render_step.attach_render_step0(under), render_step.attach_render_step(left, (0, 0, 0.25, 1)),
                       render_step.attach_render_step(right, (0.75, 0.5, 1, 1))]
    yield look()
    render_step.detach_last_render_step("ignored")
    yield look()
    left.destroy()
    yield look()
    show("render_step.attach_render_step0(left)")
    render_step.detach_all_render_steps()
    render_step.detach_all_render_steps0()
    render_step.detach_last_render_step()
    yield look()


def scenario():
    cc.Director.getInstance().runWithScene(cc.Scene.create())
    yield
    yield
    yield following()
    yield camera_shake()
    yield ends()
    yield steps()

    # The client ends while these are still set.
    world.set_active_scene(stage(0xff000000))
    pinned(world.get_active_scene(), patch()).bind_object.data = world.get_active_scene()
    render_step.attach_render_step(world.get_active_scene())
    yield


def init(argument):
    pass


def start():
    playing.play(scenario())
