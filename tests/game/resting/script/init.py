# Crates have been at rest for a long time, and are asleep. They must wake up when their surroundings change. The colors
# that identify triangles for scripts must be the same on every device.
import game3d
import playing
from math3d import vector
from playing import until

HALF = vector(0.5, 0.5, 0.5)


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("collision.dll")


def start():
    playing.play(scenario())


def scenario():
    import collision
    import world
    collision.set_default_margin(0.04)
    scene = world.scene()
    camera = scene.create_camera(True)
    camera.position = vector(4, 5, -16)
    world.set_active_scene(scene)

    def put(kind, size, x, y, mass=1):
        body = collision.col_object(kind, size)
        body.mass, body.position = mass, vector(x, y, 0)
        scene.scene_col.add_object(body)
        return body

    def rest():
        """Waits four seconds of physics time, which it measures with a falling pebble."""
        pebble = put(collision.SPHERE, HALF, 100, 0)
        yield until(lambda: pebble.position.y < -80, "nothing has stirred for long")
        scene.scene_col.remove_object(pebble)

    lift = world.model("yard/crate.gim", scene)
    lift.scale, lift.active_collision = vector(4, 1, 1), True
    for frame in range(2):
        yield
    hit = scene.scene_col.hit_by_ray(vector(3.5, 9, 0), vector(3.5, -9, 0))
    print "a crate of four times the width is solid 3.5 to its side:", hit[0], hit[4]

    load = put(collision.BOX, HALF, 3.5, 1.5)
    trapdoor, dropped = put(collision.BOX, HALF, 7, 0.5, 0), put(collision.BOX, HALF, 7, 1.5)
    put(collision.BOX, vector(9, 0.5, 1), 20, 0.5, 0)
    lifted, pushed = put(collision.BOX, HALF, 14, 1.5), put(collision.BOX, HALF, 18, 1.5)
    robot, hand = world.model("yard/crate.gim", scene), collision.col_object(collision.SPHERE, HALF)
    robot.position = vector(16, 1.5, 0)
    robot.bind_col_obj(hand, "")
    yield rest()

    while lift.position.y > -3:
        lift.position -= vector(0, 0.05, 0)
        yield
    yield until(lambda: abs(load.position.y + 1.5) < 0.1, "the lift sinks, and its load with it")
    scene.scene_col.remove_object(trapdoor)
    yield until(lambda: dropped.position.y < -1, "the trapdoor opens, and its load falls")
    lifted.position = vector(14, 5, 0)
    yield until(lambda: lifted.position.y < 2, "a crate is put into the air, and falls")
    while robot.position.x < 18.5:
        robot.position += vector(0.05, 0, 0)
        yield
    yield until(lambda: pushed.position.x > 19, "the robot walks on, and pushes what lies in its way")

    yield rest()
    yield until(lambda: abs(load.position.y + 1.5) < 0.1, "the load still lies on its lift")
    scene.scene_col.gravity = vector(0, 10, 0)
    yield until(lambda: load.position.y > 0, "gravity turns, and it falls up")
