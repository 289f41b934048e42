"""The player switches anti-aliasing while the game runs. Parameters that a call leaves out must not change."""
import game3d
import playing
import render
from math3d import vector


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff203040, 0xffffffff
    scene.create_camera(True)
    crate = world.model("yard/crate.gim", scene)
    crate.position = vector(0, 0, 6)
    crate.rotate_y(0.5)
    world.set_active_scene(scene)
    playing.play(scenario())


def set_window(*samples):
    assert game3d.set_window_size(96, 64, 32, game3d.WINDOW_TYPE_NORMAL, *samples)


def set_mode(*samples):
    assert render.set_render_mode(96, 64, 32, True, *samples) == 0


def scenario():
    yield
    seen = {game3d.get_window_size()[4]: (yield playing.look())}
    for change, samples in (set_window, [0]), (set_mode, []), (set_mode, [4]), (set_window, []), (set_mode, [0]), (
            set_window, []), (set_window, [4]):
        game3d.set_window_size(60, 80, 32, game3d.WINDOW_TYPE_NORMAL)
        yield playing.look()
        change(*samples)
        yield
        has = game3d.get_window_size()[4]
        picture = yield playing.look()
        print change.__name__, samples, "->", has, picture == seen.setdefault(has, picture)
    print "samples differ:", sorted(seen), seen[0] != seen[4]
