# Scripts build, query, show, save and stream a navigation mesh for the props' meadow.
import os

import game3d
import playing
from math3d import vector
from playing import show

WEST, EAST, UP = vector(-4, -1, 0), vector(4, -1, 0), vector(0, 1, 0)


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    playing.play(scenario())


def brief(points):
    return points and [tuple(int(round(value)) for value in (point.x, point.y, point.z)) for point in points]


def scenario():
    import world
    scene = world.scene("meadow/meadow.scn")
    scene.create_camera(True).set_placement(vector(0, 12, 0), -UP, vector(0, 0, 1))
    world.set_active_scene(scene)
    show("scene.scene_detour")
    game3d.load_plugin("detour.dll")
    import detour
    nav = scene.scene_detour
    show("detour.__doc__, nav, nav is scene.scene_detour, nav.add_mesh('a'), nav.add_mesh('a'), nav.rebuild('a')")

    crate = world.model("yard/crate.gim", scene)
    crate.position = vector(0, 0, 0.5)
    crate.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
    scene.terrain_range, scene.viewer_position = 1, WEST
    while scene.get_progress() < 1:
        yield
    show("nav.load_config('a', 'yard/robot_ways.xml'), nav.rebuild('a'), round(nav.get_height('a', 0, 0.5))")
    show("nav.mark_unwalkable('a', (WEST, 3, EAST)), nav.get_poly_ref('a', UP * 0.5, UP * 2, -1)")
    path = nav.get_path("a", WEST, EAST)
    show("brief((path[0], path[-1])), 0.8 < max(abs(corner.z) for corner in path) < 2.3")
    start, end = WEST + vector(0, 0, 0.5), EAST + vector(0, 0, 0.5)
    show("brief(nav.ray_cast_withnormal('a', start, end)[:1]), -2 < nav.ray_cast('a', start, end)[1].x < -1")
    show("brief([nav.hit_by_ray('a', EAST + UP, EAST - UP, 0.5), nav.find_nearest_poly('a', WEST + UP, UP * 2)])")
    ref = nav.get_poly_ref("a", WEST - UP, WEST + UP, 1)[0]
    show("type(ref), len(nav.get_poly_verts('a', ref)) >= 3, nav.set_poly_area('a', ref, 2), nav.get_poly_area('a', ref)")
    show("nav.get_poly_area('a', -1), nav.get_poly_verts('a', 0), nav.get_poly_neighbours('b', ref), nav.get_time_mark('b')")
    show("nav.set_detour_cost('a', 15, 2), nav.set_detour_extension('a', UP), nav.set_detour_flag('a', -2), nav.get_detour_flag('a')")
    nav.set_detour_flag("a", 0xffff)

    plain = yield playing.look()
    show("nav.drawing, nav.draw_mesh('a', True), nav.drawing, nav.draw_voxel('a', True, EAST)")
    drawn = yield playing.look()
    nav.drawing = False
    again = yield playing.look()
    print "it shows while it is on:", drawn.at(20, 50) != plain.at(20, 50), again.at(20, 50) == plain.at(20, 50)

    class Own(detour.scene_detour):
        pass
    own = Own(1, 2)
    show("nav.save('a', os.path.abspath('res/saved.nav'), (1, 2, 3, 4)), own.add_mesh('a'), own.load_mesh('a', 'saved.nav')")
    show("brief(own.get_path('a', WEST, EAST)) == brief(nav.get_path('a', WEST, EAST)) != None")
    show("nav.remove_mesh('a'), nav.remove_mesh('a'), nav.draw_mesh('b', True), nav.drawing, nav.add_mesh('b'), nav.async_load('b', 'saved.nav')")
    while nav.get_height("b", 4, 0) is None:
        yield

    for wrong in ("own.rebuild('a')", "nav.rebuild('a')", "nav.buildlayer()", "nav.get_path('b', WEST, 1)",
                  "nav.draw_mesh('b', 1)", "nav.draw_voxel('b', True, 1)", "nav.drawing = 1", "nav.set_detour_cost('b', 16, 1)",
                  "nav.get_detour_flag('a')", "nav.load_mesh('b', 'saved.nav', None)", "nav.save('b', 'saved.nav')",
                  "nav.mark_unwalkable('b', [WEST])", "nav.hit_by_ray('b', WEST, EAST, -0.1)"):
        show(wrong)
    scene.destroy()
    show("nav.drawing")
    show("nav.add_mesh('a')")

    # Both still exist when the game ends.
    global kept
    kept, scene = own, world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    scene.scene_detour.add_mesh("a")
    scene.scene_detour.load_mesh("a", "saved.nav")
    scene.scene_detour.draw_mesh("a", True)
    yield playing.look()
