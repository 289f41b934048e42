# Crates that tumble. Each is a model that follows a collision object; a click sets off a blast where it points.
import math

import game3d
from math3d import matrix, vector

import dazzle
import yard

# x, height above the ground, z, half the edge, and the angle by which it is turned
CRATES = [(0, 0, 0, 1, 0.6), (2.2, 0, 0.9, 0.5, 0.2), (-1.9, 0, 1.4, 0.65, 1.1), (-1.2, 0, -2.2, 0.35, 0.9),
          (0.3, 2, 0.3, 0.3, 0.5), (-0.35, 2, -0.1, 0.3, 0.8), (0, 2.6, 0.1, 0.25, 0.2), (1.05, 6, -0.7, 0.3, 0.1)]
BLAST_RADIUS, BLAST_IMPULSE = 1.6, 95

crates = []  # (model, collision object)
next_frame = None


def stack(scene):
    import collision
    import world
    collision.set_default_margin(0.01)  # a ragdoll freezes when a limb has stayed within 15 of them for a second
    floor = collision.col_object(collision.CYLINDER, vector(5.6, 1, 0))
    floor.position = vector(0, yard.GROUND - 1, 0)
    scene.scene_col.add_object(floor)  # which keeps it

    for x, height, z, size, angle in CRATES:
        model = world.model("yard/crate.gim", scene)
        model.scale, model.pickable = vector(size, size, size), True
        model.receive_shadow = model.veg_hitter_enable = True
        model.set_detour_attr(world.DETOUR_MODEL_GEOM, 0)  # the robot walks round it
        body = collision.col_object(collision.BOX, model.scale)
        body.mass = 12 + 12 * size  # before it is added, or it would stay where it is
        body.position = vector(x, yard.GROUND + height + size, z)
        body.rotation_matrix = matrix.make_rotation_y(angle)
        scene.scene_col.add_object(body)
        crates.append((model, body))
    follow()


def follow():
    global next_frame
    for model, body in crates:
        if body.position.y < -12:  # what falls off the yard comes back from above
            body.position = vector(math.sin(body.position.x), 9, math.sin(body.position.z))
        model.position, model.rotation_matrix = body.position, body.rotation_matrix
    next_frame = game3d.delay_exec(1, follow)


def blast(x, y):
    """Answers whether there was a crate."""
    model = yard.scene.pick(x, y)[0]
    if model:
        away = model.position - yard.scene.active_camera.world_position
        away.normalize()
        yard.scene.explode(model.position - vector(away.x, 2, away.z) * 0.2, BLAST_RADIUS, BLAST_IMPULSE)
        dazzle.thud(yard.scene)
    return bool(model)


def leave():
    if next_frame is not None:
        game3d.cancel_delay_exec(next_frame)
