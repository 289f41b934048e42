# Scripts load, stream and delete scene files.
import game3d
import hearing
import playing
from math3d import vector
from playing import show

LEFT, RIGHT, FAR = vector(-2, 0, 8), vector(2, 0, 8), vector(-1600, 0, -1600)


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def xyz(point):
    return tuple(round(value, 2) + 0 for value in (point.x, point.y, point.z))


def enter(stage):
    global scene, camera
    scene, camera = stage, stage.create_camera(True)
    world.set_active_scene(scene)


def print_kinds(moment):
    seen = yield playing.look()
    back = seen.at(0, 0)
    kinds = ["nothing" if seen.at(*camera.world_to_screen(place)) == back else "a crate" for place in LEFT, RIGHT]
    print "%s: %s and %s before %06x" % (moment, kinds[0], kinds[1], back)


def scenario():
    for chapter in layers, environments, streaming, listening, sounding, meadow:
        yield chapter()


def layers():
    enter(world.scene("room.scn"))
    yield print_kinds("one layer")
    show("scene.load('room.scn', vector(4, 0, 0))")
    yield print_kinds("two layers")
    crate = scene.get_model("crate")
    scene.unload(0)
    yield print_kinds("the second alone")
    show("crate.position")

    wait = playing.Wait()
    world.create_res_object("room.scn", world.RES_TYPE_SCENE, game3d.ASYNC_MID, wait)
    data, = yield wait
    show("scene.load(data), scene.load(data), scene.load('none.scn'), scene.load(5)")
    show("scene.load(None)")
    show("world.scene('none.scn')")
    show("[scene.get_property(key) for key in 'title', 'size', 'heat', 'floor', 'x'], xyz(scene.get_property('door'))")
    show("[(xyz(m.right), xyz(m.translation)) for m in map(scene.get_preset_camera, ['door', 'x'])]")
    show("world.light('lamp.xml', scene).range")
    show("world.light('none.xml', scene)")


def environments():
    scene.set_trigger_position(vector(49, 0, 0))
    yield print_kinds("in the trigger")
    scene.set_trigger_position(vector(0, 0, 0))
    show("scene.load_env('night.xml'), scene.load_env('rain.xml'), scene.get_weather_info()")
    yield print_kinds("at night")
    show("scene.blend_env('rain.xml', (1, 1), 0, 50)")
    show("scene.blend_env('rain.xml', (1, 1, 1, 1), 0, 50), scene.blend_env('lamp.xml', (1, 1, 1, 1), 0, 50)")
    game3d.set_global_speed_rate(0)
    for frame in range(9):
        yield
    print "the weather changes while the game rests:", scene.get_weather_info() == (0.5, 0, 0)
    game3d.set_global_speed_rate(1)
    while scene.get_weather_info() != (0.5, 0, 0):
        yield


def streaming():
    enter(world.scene())
    show("scene.add_viewer(), scene.view_range, scene.get_progress(), scene.check_scene_node(FAR)")
    show("scene.load('land.scn', None, True), scene.view_range, scene.cache_size")
    wait = scene.loading_callback = playing.Wait()
    scene.view_range = 5
    viewer = scene.add_viewer(FAR)
    called, = yield wait
    show("called is scene, scene.get_progress(), xyz(scene.get_model('far').world_position)")
    wait = scene.loading_callback = playing.Wait()
    scene.update_viewer(viewer, vector(float("nan"), 0, 0))
    yield wait
    show("scene.get_model_count()")
    for statement in "viewer_position = 1", "view_range = 'x'", "cache_size = 1.5", "loading_callback = 1":
        show("scene." + statement)


def listening():
    calls = []

    def load_more(stage):
        calls.append(stage.get_model_count())
        if len(calls) == 1:
            stage.load("room.scn")
        else:
            stage.loading_callback = None

    enter(world.scene())
    scene.loading_callback = load_more
    scene.load("room.scn"), scene.load("room.scn")
    for frame in range(4):
        yield
    show("calls, scene.loading_callback")
    scene.loading_callback = lambda stage: stage.destroy()
    scene.unload(0)
    yield
    yield
    show("scene.loading_callback")


def print_sound(moment):
    yield hearing.wait_for_mixer()
    recording = hearing.Recording()
    yield recording.wait(0.2)
    left, right = recording.levels()
    print "%s: %s" % (moment, "silence" if left + right == 0 else "left" if left > 2 * right else "everywhere")


def sounding():
    hive = world.scene("hive.scn")
    yield print_sound("before it is active")
    enter(hive)
    yield print_sound("its speaker")
    game3d.stop_cur_scene_sound()
    yield hearing.wait_for_mixer()
    yield print_sound("stopped")
    scene.unload(0)
    show("scene.set_default_bgm(''), scene.set_default_bgm('sounds/bee.wav')")
    yield print_sound("its music")


def meadow():
    enter(world.scene("meadow/meadow.scn"))
    scene.loading_callback = repr  # still set when the game ends
    scene.viewer_position = vector(0, 0, 0)
    while scene.get_progress() < 1:
        yield
    seen = yield playing.look()
    top, bottom = seen.at(48, 0), seen.at(48, 63)
    print "sky:", top & 0xff > top >> 16, "grass:", bottom >> 8 & 0xff > bottom & 0xff
    show("scene.get_model_count(), scene.get_sky_mtl() is not None")
