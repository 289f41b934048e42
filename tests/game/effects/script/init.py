# Scripts create effects, query them, get their callbacks, and pass them bad values.
import game3d
import playing
import render
from math3d import vector
from playing import show


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world, scene
    import world
    world.set_invalid_resource_replacement("", "nothing.sfx")
    scene = world.scene()
    scene.background_color = 0xff000000
    scene.create_camera(True)
    world.set_active_scene(scene)
    playing.play(scenario())


def scenario():
    for chapter in making, ending, emitters, beams, lens_flares, extreme_arguments:
        yield chapter()


def making():
    for source in "'gone.sfx'", "'broken.sfx'", "3", "'brief.sfx', scene=5":
        show("world.sfx(%s)" % source)
    fx = world.sfx("brief.sfx", scene=scene, init_visible=False)
    low = world.sfx(world.create_res_object("brief.sfx"), level=world.SFX_LEVEL_MID)
    show("world.get_all_sfx() == (low, fx), repr(fx) == fx.name, fx.visible, low.level, low.get_subfx_count(1, 2)")
    show("fx.__init__('brief.sfx')")
    show("fx.get_subfx_count(), fx.get_sub_type('jolt') == world.FX_TYPE_CAMERASHAKE, round(fx.life_span, 3), fx.endless")
    for arguments in "", "1.5", "3", "2 ** 32":
        show("fx.get_sub_state(%s)" % arguments)
    show("scene.get_sfx('late').get_state(), scene.get_sfx('late').get_parent() is fx, scene.get_sfxes() == [fx]")
    show("''.join(fx.get_debug_info().split())")
    show("fx.emitter_speed")
    show("fx.end_pos = 3")
    fx.loop, fx.frame_rate, fx.alpha_percent = 1, 2, 0.5
    show("fx.loop, fx.frame_rate, scene.get_sfx('spark').alpha_percent, fx.volume, fx.sprite_percent")
    robot = world.model("robot/robot.gim", None)
    show("fx.endpos_attach(low, 0)")
    fx.endpos_attach(robot, "tail")
    child = scene.get_sfx("spark")
    fx.destroy()
    show("child.valid, fx.level")
    show("child.valid")

    wait = playing.Wait()
    world.create_sfx_async("brief.sfx", wait, "mine", game3d.ASYNC_HIGH, 0)
    made, data, task = yield wait
    show("made.get_subfx_count(), made.get_state(), data")
    wait = playing.Wait()
    world.create_sfx_async("broken.sfx", wait)
    failed = yield wait
    show("failed[0]")


def ending():
    fx = world.sfx("brief.sfx", scene=scene)
    once, always = playing.Wait(), playing.Wait()
    fx.register_event(once, "data", False)
    fx.register_event(always)
    show("fx.register_event(always)")
    show("fx.register_event(3)")
    yield once
    for frame in range(3):
        yield
    show("once.calls == [(fx, 'data')], len(always.calls) > 2, always.calls[0] == (fx,), fx.get_sub_state('late')")
    fx.restart()
    del always.calls[:]
    yield
    show("always.calls, fx.unregister_event(always), fx.unregister_event(always)")

    # Only the event and the scene refer to the effect, and the event's callback destroys it.
    del fx, once, always
    count = len(world.get_all_sfx())
    world.sfx("dazzle/thud.sfx", scene=scene).register_event(world.sfx.destroy)
    while len(world.get_all_sfx()) > count:
        yield
    show("scene.get_sfxes()[1:]")


def emitters():
    for on_gpu, merges, picture in (False, False, "cpu.png"), (True, True, "gpu.png"):
        world.enable_gpu_particle(on_gpu)
        world.set_is_sfx_merge_render(merges)
        pair = [world.sfx("embers.sfx", scene=scene) for side in range(2)]
        pair[0].position, pair[1].position = vector(0, 0, 10), vector(4, 0, 10)
        pair[1].sprite_percent = 0.5
        yield
        yield playing.save(picture)
        living = int(pair[1].get_debug_info().split('particle_count="')[1][0])
        show("pair[0].get_particle_max_count(), living")
        for fx in pair:
            fx.destroy()

    # Extreme values must neither crash the client nor make a frame endless.
    for value in float("nan"), float("inf"), -1e38, 1e38:
        fire = world.sfx("camp/fire.sfx", scene=scene)
        fire.position = vector(0, 0, 10)
        fire.sprite_percent = fire.alpha_percent = value
        fire.emitter_speed = vector(value, 0, 0)
        yield playing.look(1, 1)
        fire.frame_rate = value
        yield playing.look(1, 1)
        fire.destroy()


def beams():
    world.enable_gpu_polytube(True)
    robot = world.model("robot/robot.gim", scene)
    robot.position = vector(3, 0, 10)
    ray = world.sfx("ray.sfx", scene=scene)
    ray.position = vector(-3, 0.68, 10)
    ray.endpos_attach(robot, "hand")
    yield
    yield playing.save("ray.png")
    robot.destroy()
    yield playing.save("no_ray.png")
    ray.destroy()

    # The robot disappears while the beam is attached to it, and the beam gets extreme values.
    for value in 0, float("nan"), float("inf"), -1e38, 1e38:
        robot = world.model("robot/robot.gim", scene)
        robot.position = vector(0, 0, 10)
        for path in "ray.sfx", "magic/spell.sfx", "magic/flock.sfx":
            fx = world.sfx(path)
            robot.bind("hand", fx)
            fx.attach_to_bone(1, 2)
            yield playing.look(1, 1)
            fx.frame_rate = fx.alpha_percent = value
            fx.end_pos = fx.position = vector(value, 0, 1)
            yield playing.look(1, 1)
        for model in scene.get_models()[::-2]:
            if model.valid:
                model.destroy()
        yield playing.look(1, 1)
        if robot.valid:
            robot.destroy()


def lens_flares():
    lamp = world.sfx("dazzle/lamp.sfx", scene=scene)
    lamp.frame_rate = 1e-6
    lamp.position = vector(2.2, 0, 10)  # the track begins 2.2 to the left of the lamp
    yield
    yield playing.save("dark.png")
    render.set_post_process_active("lens_flare", True, 0)
    yield playing.save("flare.png")
    render.reload_post_process()
    render.set_post_process_active("lens_flare", True, 0)
    yield
    yield playing.save("reloaded.png")
    lamp.destroy()


class ActingNumber(object):
    def __init__(self, action):
        self.action = action

    def __float__(self):
        self.action()
        return 1.0

    def __int__(self):
        return int(float(self))

    def __del__(self):
        self.action()


def extreme_arguments():
    nan = float("nan")
    for name in set(dir(world.sfx)) - set(dir(world.camera)):
        for is_child in False, True:
            for count in range(5):
                own = world.scene()
                own.create_camera(True)
                for value in None, -1, 7, 2 ** 70, nan, 1e38, "late", vector(nan, 0, 1e38), repr, ActingNumber:
                    top = world.sfx("brief.sfx", scene=own)
                    thing = own.get_sfx("late") if is_child else top
                    thing.register_event(len, ActingNumber(lambda top=top: top.valid and top.destroy()))
                    if value is ActingNumber:
                        value = ActingNumber(lambda top=top: top.valid and top.destroy() or game3d.clear_garbage())
                    try:
                        member = getattr(world.sfx, name)
                        member(thing, *[value] * count) if callable(member) else setattr(thing, name, value)
                        own.update()
                    except (TypeError, RuntimeError, OverflowError, AttributeError, ValueError):
                        pass
                    if top.valid:
                        top.destroy()
                own.destroy()
        game3d.clear_garbage()
    yield
    # These still exist when the game ends.
    world.sfx("dazzle/lamp.sfx").register_event(len)
    world.sfx("dazzle/lamp.sfx", scene=scene).register_event(len)
