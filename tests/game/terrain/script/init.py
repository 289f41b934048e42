# Scripts stream, query and delete the terrain of the props' meadow.
import game3d
import playing
from math3d import vector
from playing import show

POND, PATH, GRASS, DOWN = vector(-3, 5, -14), vector(0, 5, 0), vector(7, 5, 3), vector(0, -10, 0)


def init(argument):
    for name in "world", "terrain", "collision":
        game3d.load_plugin(name + ".dll")


def start():
    playing.play(scenario())


def load(scene):
    while scene.get_progress() < 1:
        yield


def print_color(what, camera, place):
    camera.set_placement(place, vector(0, -1, 0), vector(0, 0, 1))
    color = (yield playing.look()).at(48, 32)
    print "%s is mostly %s" % (what, max((color >> 16, "red"), (color >> 8 & 255, "green"), (color & 255, "blue"))[1])


def scenario():
    import terrain
    import world
    scene = world.scene("meadow/meadow.scn")
    camera = scene.create_camera(True)
    world.set_active_scene(scene)
    land = scene.terrain
    show("terrain.__doc__, type(land), land is scene.terrain, world.scene().terrain")
    show("land.get_range(), land.get_view_range(), land.get_unit_info(), land.get_height(PATH)")
    scene.terrain_range = 50
    scene.viewer_position = PATH
    show("scene.get_progress(), scene.check_scene_node(PATH)")
    yield load(scene)
    show("land.get_view_range(), land.in_which_chunk(vector(-24, 0, 0))")
    show("'%.2f %s %r %s' % land.get_height(PATH), '%.2f' % land.get_height(POND)[3]")
    show("land.hit_by_ray(PATH, DOWN)[0], round(land.hit_by_ray(PATH, DOWN)[1].y, 2), land.hit_by_ray(PATH, DOWN * 0.5)")
    show("[land.pick_texture(place, DOWN) for place in POND, PATH, GRASS, PATH * 9]")
    show("round(scene.scene_col.hit_by_ray(PATH, PATH + DOWN)[1].y, 2)")
    for what, place in ("the pond", POND), ("the path", PATH), ("the grass", GRASS):
        yield print_color(what, camera, place)
    world.set_water_technique(15)
    yield print_color("the mirroring pond", camera, POND)
    scene.set_terrain_visible(False)
    yield print_color("the hidden path", camera, PATH)

    for wrong in ("land.get_height(1)", "land.hit_by_ray(PATH, 1)", "land.in_which_chunk(None)", "land.view_point = PATH",
                  "type(land)()", "land.set_texture(9, 'none.png')"):
        show(wrong)
    scene.terrain_range = 1e9
    yield load(scene)
    show("land.get_view_range()")
    scene.destroy()
    show("land.get_range()")

    scene = world.scene("barren.scn")
    world.set_active_scene(scene)  # still exists when the game ends
    show("scene.terrain.get_range()")
