# A cart drives along the yard's edge, on sprung wheels. All that the script does is steer and keep the pace.
import math

import game3d
from math3d import vector

import yard

RADIUS, PACE = 4.75, 1.2  # units, and units a second
WHEEL_RADIUS, SPRING = 0.14, 0.24
WHEELS = (-0.28, 0.3), (0.28, 0.3), (-0.28, -0.3), (0.28, -0.3)  # x and z on the chassis, whose front is at +z
FORCE = 12

cart = vehicle = next_frame = None


def enter(scene):
    global cart, vehicle
    import collision
    import world
    cart = world.model("cart/cart.gim", scene)
    cart.receive_shadow = cart.veg_hitter_enable = True
    cart.veg_hitter_radius = 1.1  # it brushes the grass at the yard's edge
    put_on_road()
    vehicle = collision.vehicle(cart)
    vehicle.set_coordinate(vector(0, 1, 0))
    for x, z in WHEELS:
        vehicle.create_wheel(world.model("cart/wheel.gim", scene), vector(x, 0, z), WHEEL_RADIUS, SPRING, z > 0)
    drive(cart.position)


def put_on_road():
    cart.physics_enable = False
    cart.set_placement(vector(RADIUS, yard.GROUND + 0.4, 0), vector(0, 0, 1), vector(0, 1, 0))
    cart.physics_enable = True


def drive(before):
    global next_frame
    if cart.position.y < yard.GROUND - 3 or cart.rotation_matrix.up.y < 0.2:
        put_on_road()
    place, ahead = cart.position, -cart.rotation_matrix.forward  # the chassis' z is the reverse of the model's
    aim = math.atan2(place.z, place.x) - 0.3
    way = vector(RADIUS * math.cos(aim) - place.x, 0, RADIUS * math.sin(aim) - place.z)
    angle = math.degrees(math.atan2(ahead.x * way.z - ahead.z * way.x, ahead.dot(way)))
    is_slow = (place - before).length * game3d.get_frame_rate() < PACE
    for wheel, (x, z) in enumerate(WHEELS):
        vehicle.set_steering(max(-30, min(30, angle)) if z > 0 else 0, wheel)
        vehicle.apply_engine_force(FORCE if is_slow else 0, wheel)
    next_frame = game3d.delay_exec(1, lambda: drive(place))


def leave():
    if cart:
        game3d.cancel_delay_exec(next_frame)
