# Bodies, a ragdoll and a vehicle in the real client. They all still exist when the game ends.
import time

import game3d
import playing
from math3d import vector
from playing import look, show, until

kept = []


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    playing.play(scenario())


def scenario():
    import world
    scene = world.scene()
    scene.create_camera(True).position = vector(0, 1, -8)
    world.set_active_scene(scene)
    show("scene.scene_col")
    game3d.load_plugin("collision.dll")
    import collision
    collision.set_default_margin(0.04)

    own, pebble = collision.scene_col(), collision.col_object(collision.SPHERE, vector(1, 0, 0))
    pebble.mass = 1
    own.add_object(pebble)
    added = time.time()
    while time.time() < added + 0.2:
        yield
    for drawing in range(2):  # the physics thread gets its time in one frame, and has simulated it before the next
        yield look(1, 1)
    print "a scene of its own steps:", pebble.position.y < 0

    ground = collision.col_object(collision.BOX, vector(50, 25, 50))
    ground.position = vector(0, -25, 0)
    crate = collision.col_object(collision.BOX, vector(0.5, 0.5, 0.5))
    crate.mass, crate.position = 1, vector(-3, 1, 0)
    scene.scene_col.add_object(ground)
    scene.scene_col.add_object(crate)
    scene.scene_col.drawing = True
    yield until(lambda: abs(crate.position.y - 0.5) < 0.02, "the crate has landed")
    scene.explode(vector(-3, 0, 0), 1, 6)
    yield until(lambda: crate.position.y > 1.5, "the crate flies")

    robot = world.model("robot/robot.gim", scene)
    robot.flag = world.ENABLE_PHYSICS
    scene.explode(vector(0, 0.5, 1), 1, 1001)
    yield until(lambda: robot.get_center_of_mass().length > 2, "the robot is blown away")
    robot.phy_scale_linear_speed(vector(0.01, 0.01, 0.01))
    robot.apply_linear_velocity(vector(0, -20, 0))  # a slow frame may throw it so high that it is removed in flight
    yield until(lambda: robot.physics_enable and robot.get_bone_matrix("head", 1).translation.y < 0.6, "the robot lies")

    raft, passenger = world.model("cart/wheel.gim", scene), world.model("robot/robot.gim", None)
    raft.position = vector(0, 30, 0)
    passenger.set_parent(raft)
    passenger.physics_enable = True
    places, rate = [], game3d.get_frame_rate()
    game3d.set_frame_rate(240)  # more frames than physics steps
    for frame in range(20):
        yield
        places.append(passenger.get_bone_matrix("head", world.SPACE_TYPE_WORLD).translation.x)
        raft.position += vector(0.2, 0, 0)
    print "who falls from a raft falls straight:", max(places) - min(places) < 0.1
    game3d.set_frame_rate(rate)
    raft.destroy()

    cart = world.model("cart/cart.gim", scene)
    cart.position, cart.physics_enable = vector(5, 0.3, 0), True
    vehicle = collision.vehicle(cart)
    vehicle.set_coordinate(vector(0, 1, 0))
    wheels = [world.model("cart/wheel.gim", scene) for wheel in range(4)]
    for index, wheel in enumerate(wheels):
        vehicle.create_wheel(wheel, vector(index % 2 - 0.5, 0, index // 2 - 0.5), 0.14, 0.24, False)
        vehicle.apply_engine_force(30, index)
    yield until(lambda: cart.position.z < -1.5 and wheels[0].position.z < -1, "the cart drives")

    # A reference cycle, which the interpreter does not free when it ends.
    kept.extend([kept, own, pebble, vehicle, collision.col_object(collision.SPHERE, vector(1, 0, 0))])
