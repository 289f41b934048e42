"""What pages say of their examples. Each gets the names that they have left."""
from math3d import matrix, vector

import playing


def axes(camera, **names):
    camera.set_placement(vector(0, 0, -10), vector(0, 0, 1), vector(0, 1, 0))
    yield
    middle, right, above = [camera.world_to_screen(vector(*place)) for place in ((0, 0, 0), (1, 0, 0), (0, 1, 0))]
    assert right[0] > middle[0] and above[1] < middle[1]
    a = vector(1, 2, 4)
    assert (a * a - a / a * 2 + -a).y == 0 and abs(a) == a.length
    moved_and_turned = matrix.make_translation(1, 0, 0) * matrix.make_rotation_y(3.14159265 / 2)
    assert abs(moved_and_turned.translation.x) < 0.01


def pause(game3d, world, scene, **names):
    fire = world.sfx("fx/fire.sfx", scene=scene)
    for _ in range(5):
        yield
    game3d.set_global_speed_rate(0)
    yield
    time = fire.cur_time
    assert time > 0
    for _ in range(5):
        yield
    assert fire.cur_time == time
    game3d.set_global_speed_rate(1)
    for _ in range(3):
        yield
    assert fire.cur_time > time


def second_scene(picture, world2d, **names):
    canvas = world2d.canvas()
    canvas.add_object(world2d.image2d(picture, "picture"))
    yield
    seen = yield playing.look()
    assert seen.count(0x405060) and len(set(seen.pixels)) > 3


def ways(nav, crate, **names):
    way = nav.get_path("people", crate.position - vector(0.3, 0, 0), crate.position + vector(0.3, 0, 0))
    assert way  # there is none off the mesh


def banner(scene, camera, vector, banner, **names):
    scene.ambient_color = 0xffffffff
    banner.position = vector(90, 0, 0)
    camera.set_placement(vector(90, 1, -4), vector(0, 0, 1), vector(0, 1, 0))
    boxes = []
    for time in 0, 500:
        assert banner.play_animation("sway", 0, 16, time, 2, 0.0001)
        yield
        seen = yield playing.look()
        reds = [pixel >> 16 > 2 * (pixel & 0xff) for pixel in seen.pixels]
        blues = [(pixel & 0xff) > 2 * (pixel >> 16) for pixel in seen.pixels]
        assert sum(reds) > 20 and sum(blues) > 20, (sum(reds), sum(blues))
        boxes.append(seen.box(seen.at(0, 0)))
    assert boxes[0][0] > boxes[1][0], boxes  # its tip leans to the left


OF_PAGES = {"how-do-i": (axes, pause, second_scene, ways), "your-models": (banner,)}
