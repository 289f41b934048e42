# Combines subsystems: bodies and navigation on the terrain, a ragdoll with sounds, and an effect in a moving hand.
import time

import audio
import game3d
import hearing
import playing
from math3d import vector
from watching import until

PLACES = vector(-44, 0, -8), vector(30, 0, -6)  # nearly level; to the east the ground falls at one, rises at the other
UP, EAST = vector(0, 1, 0), vector(1, 0, 0)


def init(argument):
    for name in "world", "terrain", "collision", "detour":
        game3d.load_plugin(name + ".dll")


def start():
    global collision, world
    import collision
    import world
    collision.set_default_margin(0.02)  # a unit is one meter
    playing.play(scenario())


def scenario():
    for chapter in land, impact, hand:
        yield chapter()


def enter(scene):
    camera = scene.create_camera(True)
    world.set_active_scene(scene)
    return scene, camera


def land():
    scene, _ = enter(world.scene("land.scn"))
    scene.terrain_range = 10
    ways = scene.scene_detour
    ways.add_mesh("ways")
    ways.load_config("ways", "ways.xml")

    def height(place):
        return scene.terrain.get_height(place)[0]

    def put_on_ground(place):
        return vector(place.x, height(place), place.z)

    for place in PLACES:
        scene.viewer_position = place
        yield until(lambda: scene.get_progress() == 1)
        body = collision.col_object(collision.BOX, vector(0.2, 0.2, 0.2))
        body.mass, body.position = 5, put_on_ground(place) + UP * 2
        scene.scene_col.add_object(body)
        lies = lambda: abs(body.position.y - height(body.position) - 0.2) < 0.05
        yield until(lies)
        landed = time.time()
        yield until(lambda: time.time() > landed + 0.5)
        print "a body lies on the land:", lies()

        boulder = world.model("yard/crate.gim", scene)
        boulder.position = put_on_ground(place + EAST * 6)
        boulder.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)
        ways.rebuild("ways")
        way = ways.get_path("ways", put_on_ground(place), put_on_ground(place + EAST * 12))
        print "a way round a boulder keeps to the land:", len(way) > 3 and all(abs(p.y - height(p)) < 0.3 for p in way)


def impact():
    scene, _ = enter(world.scene())
    audio.load_events("thuds.fev")
    audio.set_3d_listener(vector(0, 0, 0), vector(0, 0, 1), UP)
    ground = collision.col_object(collision.BOX, vector(500, 25, 500))
    ground.position = UP * -26
    scene.scene_col.add_object(ground)
    robot = world.model("robot/robot.gim", scene)
    robot.position, robot.scale = vector(-60, 20, 0), vector(10, 10, 10)  # only deep contacts make a sound
    robot.physics_enable = True
    yield hearing.wait_for_mixer()
    ear = hearing.Recording()
    yield ear.wait(0.1)
    print "the robot falls: %.1f %.1f" % ear.levels()
    robot.apply_linear_velocity(vector(300, -600, 0))
    yield until(lambda: ear.levels()[0] > 0.1)
    left, right = ear.levels()
    print "it strikes the ground, on the left:", left > 2 * right


def hand():
    scene, camera = enter(world.scene())
    scene.background_color = 0xff000000
    camera.set_placement(vector(-1.5, 0.7, 0), EAST, UP)
    robot, spark = world.model("robot/robot.gim", scene), world.sfx("spark.sfx")
    robot.bind("hand", spark)
    robot.play_animation("run")
    control = robot.get_anim_ctrl(world.ANIM_TYPE_SKELETAL)
    for where, side in ("ahead", 1), ("behind", -1):
        yield until(lambda: spark.world_position.z * side > 0.15)
        control.set_anim_rate(0.0001, "run")  # slow, so that there is time to look at it
        left, top, right, bottom = (yield playing.look()).box()
        x, y = camera.world_to_screen(robot.get_socket_matrix("hand", world.SPACE_TYPE_WORLD).translation)
        print "the hand is %s, with the spark:" % where, abs(left + right - 2 * x) < 5 and abs(top + bottom - 2 * y) < 5
        control.set_anim_rate(1, "run")
