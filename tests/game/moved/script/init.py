# Moves the whole meadow, and checks that nothing in the scene changes.
import game3d
import playing
from math3d import vector

# Not a whole number of chunks, or of navigation tiles.
WAY = vector(100.5, 8, -261.25)
DOWN, UP = vector(0, -60, 0), vector(0, 1, 0)

# Evaluated before and after the move. Positions are relative to the meadow.
QUESTIONS = """
land.get_height(at(7, 0, 3))[0] - here.y
xyz(land.get_height(at(22, 0, 15))[1])
land.get_height(at(-3, 0, -14))[3] - here.y
home(land.hit_by_ray(at(7, 30, 3), DOWN)[1])
land.pick_texture(at(0, 5, 0), DOWN)
land.pick_texture(at(-3, 5, -14), DOWN)
land.in_which_chunk(at(25, 0, 3))
land.get_view_range()
home(bodies.hit_by_ray(at(7, 30, 3), at(7, -30, 3))[1])
home(bodies.hit_by_ray(at(0, 30, 4), at(0, -30, 4))[1])
home(bodies.sweep_test(ball, at(7, 30, 3), at(7, -30, 3))[1])
[found is wall for found in bodies.sweep_intersect(ball, at(-9, 1, 9), at(-5, 1, 9))]
home(wall.position)
len(bodies.static_test(wall))
bodies.get_rigid_body_count()
scene.pick_ray(at(4, 30, 2), DOWN)[0].name
scene.pick_ray(at(0, 30, 4), DOWN)[1]
[model is crate for model in scene.hit_models_by_ray(at(0, 30, 4), DOWN)]
home(scene.pick(*camera.world_to_screen(at(0, 0.5, 4)))[1])
crate.hit_by_ray(at(0, 30, 4), DOWN)
scene.pick(*camera.world_to_screen(at(0, 0.5, 4)))[0] is crate
scene.check_scene_node(at(0, 0, 0))
home(scene.viewer_position)
home(camera.world_position)
camera.world_to_screen(at(3, 0, 3))
home(camera.screen_to_world(10, 10)[0])
home(crate.world_position)
home(crate.world_transformation.translation)
home(lamp.world_position)
home(scene.mirror_cull_center)
paint(at(5, 0, 3))
paint(at(9, 0, 3))
nav.get_height('a', at(-4, 0, 0).x, at(-4, 0, 0).z) - here.y
map(home, nav.get_path('a', at(-4, -1, 0), at(3, -1, 7)))
map(home, nav.ray_cast('a', at(-4, -1, 4), at(4, -1, 4)))
home(nav.hit_by_ray('a', at(-4, 3, 0), at(-4, -3, 0), 0.5))
home(nav.find_nearest_poly('a', at(-4, 0, 0), vector(2, 2, 2)))
len(nav.get_poly_ref('a', at(-5, -3, -1), at(-3, 3, 1), 1))
map(home, nav.get_poly_verts('a', nav.get_poly_ref('a', at(-5, -3, -1), at(-3, 3, 1), 1)[0]))
nav.rebuild('a') and round(nav.get_height('a', at(4, 0, 0).x, at(4, 0, 0).z) - here.y, 1)
""".strip().split("\n")


def init(argument):
    for name in "world", "terrain", "collision", "detour":
        game3d.load_plugin(name + ".dll")


def start():
    playing.play(scenario())


def at(x, y, z):
    return here + vector(x, y, z)


def xyz(place):
    return tuple(round(value, 2) + 0 for value in (place.x, place.y, place.z))


def home(place):
    return xyz(place - here)


def paint(place):
    """Returns the background color that the trigger at this place sets."""
    scene.background_color = 0xff000000
    scene.set_trigger_position(place)
    color = scene.background_color
    scene.set_trigger_position(at(0, 99, 0))
    return color


def evaluate(question):
    value = eval(question)
    return [round(value, 2)] if isinstance(value, float) else value


def are_similar(old, new):
    """Ignores the last digits: far from the origin, texture coordinates and light are rounded differently."""
    return all(abs((old >> shift & 255) - (new >> shift & 255)) <= 2 for shift in (0, 8, 16))


def wait_for_loads():
    while scene.get_progress() < 1:
        yield


def scenario():
    global here, scene, camera, land, bodies, nav, wall, ball, crate, lamp
    import collision
    import world
    here = vector(0, 0, 0)
    scene = world.scene("meadow/meadow.scn")
    scene.load("crates.scn")
    camera = scene.create_camera(True)
    camera.set_placement(vector(2, 7, -9), vector(0, -0.6, 0.8), UP)
    world.set_active_scene(scene)
    land, bodies, nav = scene.terrain, scene.scene_col, scene.scene_detour
    scene.terrain_range, scene.viewer_position = 50, vector(2, 0, 1)
    yield wait_for_loads()

    crate = world.model("yard/crate.gim", scene)
    crate.position = vector(0, 0, 4)
    crate.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
    crate.active_collision = crate.pickable = True
    lamp = world.light(world.LIGHT_TYPE_POINT, scene)
    lamp.position = vector(1, 2, 3)
    wall, ball = collision.col_object(collision.BOX, vector(1, 3, 1)), collision.col_object(collision.SPHERE, vector(0.5, 0, 0))
    wall.position = vector(-7, 0, 9)
    bodies.add_object(wall)
    nav.add_mesh("a"), nav.load_config("a", "yard/robot_ways.xml"), nav.rebuild("a")
    yield

    before = map(evaluate, QUESTIONS)
    picture = yield playing.look()
    scene.translate_all(WAY)
    here = WAY
    after = map(evaluate, QUESTIONS)
    for question, old, new in zip(QUESTIONS, before, after):
        if old != new or old in (None, [], ()):
            print "it shows:", question, old, new
    print "answers that are the same:", sum(old == new for old, new in zip(before, after))
    again = yield playing.look()
    print "pixels that differ:", sum(not are_similar(old, new) for old, new in zip(picture.pixels, again.pixels))
