# Scripts create models, change them, hit them with rays, and delete them.
import weakref

import game3d
import playing
import render
from math3d import vector
from playing import show

CRATE, FLOOR = "yard/crate.gim", "yard/floor.gim"
LEFT, RIGHT = vector(-2, 0, 8), vector(2, 0, 8)


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world, scene, camera
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff0000ff, 0xffffffff
    camera = scene.create_camera(True)
    world.set_active_scene(scene)
    playing.play(scenario())


def xyz(point):
    return tuple(round(value, 2) + 0 for value in (point.x, point.y, point.z))


def print_kinds(moment):
    seen = yield playing.look()

    def kind(place):
        color = seen.at(*camera.world_to_screen(place))
        return "nothing" if color == 0xff else "wood" if color >> 16 > color & 0xff else "a ghost"

    print "%s: %s and %s" % (moment, kind(LEFT), kind(RIGHT))


def scenario():
    for chapter in making, showing, meshes, rays, failing, ending:
        yield chapter()


def making():
    global left, right
    left = world.model(CRATE, scene)
    left.position = LEFT
    yield print_kinds("one")

    loaded = playing.Wait()
    world.create_model_async(CRATE, loaded, "mine")
    right, data, _ = yield loaded
    scene.add_object(right)
    right.position = RIGHT
    yield print_kinds("with " + data)

    twins = world.model(left, None), world.model(model_source=left.get_res_object(), scene=None)
    show("[twin.get_file_path() for twin in twins]")
    show("world.get_all_model() == (twins[1], twins[0], right, left)")
    show("xyz(left.center_w), xyz(left.bounding_box), left.bounding_radius")


def showing():
    left.all_materials.transparent_mode = 2
    left.alpha = 40
    yield print_kinds("faded")
    show("left.alpha, right.alpha")
    left.alpha = 255
    right.set_submesh_visible("crate", False)
    yield print_kinds("hidden")
    right.set_submesh_visible(0)

    for levels, visible, moment in ((2, 5), True, "far"), ((9, 12), False, "near and hidden"):
        right.lod_config, right.visible = levels, visible
        yield
        yield print_kinds(moment)
        show("right.visible")
    right.lod_config, right.visible = (-1, -1), True
    scene.set_macros({"KIVO_DEBUG_MODE": "KIVO_DEBUG_MODE_LIT"})
    show("scene.set_macros({'KIVO_DEBUG_MODE': 'KIVO_DEBUG_MODE_NONE', 'B': 1})")
    yield print_kinds("unpainted")
    show("scene.get_sky_mtl()")


def meshes():
    show("left.add_mesh(FLOOR), left.get_mesh_by_name(FLOOR), left.get_sub_meshes(FLOOR), left.get_sub_meshes('x')")
    show("left.get_submesh_name(2), left.remove_mesh(FLOOR), left.get_submesh_count(), left.get_index_count()")
    left.set_attr("key", "value")
    show("left.get_attr('key'), left.get_attr('other'), left.get_cut_bones(0), left.get_detour_attr()")
    show("left.set_detour_attr(world.DETOUR_MODEL_AREA, 7), left.get_detour_attr()")
    yield


def rays():
    start, way = vector(2.5, 0, 0), vector(0, 0, 14)
    show("right.hit_by_ray(start, way), right.hit_by_ray(start, way, False), left.hit_by_ray(start, way)")
    show("xyz(right.get_triangle_normal('crate', 0))")
    left.pickable, right.pickable = False, True
    show("[scene.pick(*camera.world_to_screen(place))[0] is model for place, model in (LEFT, left), (RIGHT, right)]")
    right.set_submesh_hitmask(0, world.HIT_SKIP)
    show("right.hit_by_ray(start, way)")
    yield


def failing():
    for line in ("world.model(42, None)", "world.model(CRATE, 5)", "world.model('cut.gim', None)", "world.model('', None)",
                 "world.model('none.gim', None).get_file_path()", "left.__init__(CRATE, None)",
                 "left.get_sub_material(1)", "left.get_submesh_visible('lid')", "left.get_submesh_name(-1)",
                 "left.get_triangle_color(0, 12)", "left.get_res_object(1)", "left.set_submesh_hitmask(0, 3)",
                 "left.cast_shadow = 1", "left.stencil = (True,)", "len(world.get_all_model())"):
        show(line)
    loaded = playing.Wait()
    world.create_model_async("cut.gim", loaded)
    print "in the background:", (yield loaded)[0]


def ending():
    class Destroyer(object):
        def __int__(self):
            left.destroy()
            return 1

    destroyer, materials = Destroyer(), left.all_materials
    show("left.alpha = destroyer")
    show("left.center")
    materials.reset()

    def count(reference):
        print "while one dies there are", len(world.get_all_model())

    reference = weakref.ref(world.model(CRATE, None), count)
    yield print_kinds("at last")
