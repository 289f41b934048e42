# 4. Crates that can fall over. The models are in the scene file. Each of them follows a physics body.
import audio
from math3d import matrix, vector

import hero
import valley

crates = []  # (model, body)


def enter(scene):
    import collision
    del crates[:]

    # A body that moves with the hero and pushes the crates.
    pusher = collision.col_object(collision.CAPSULE, vector(0.3, 0.9, 0))
    pusher.flag = collision.KINEMATIC_OBJECT
    pusher.bone_matrix = matrix.make_translation(0, 0.8, 0)
    hero.hero.bind_col_obj(pusher, "")


def add_bodies(scene):
    import collision
    for model in scene.get_models_in_group("crates"):
        body = collision.col_object(collision.BOX, model.scale)
        body.mass = 5  # a body without a mass does not move
        body.position, body.rotation_matrix = model.position, model.rotation_matrix
        scene.scene_col.add_object(body)
        crates.append((model, body))


def step():
    if not crates and valley.scene.get_progress() == 1:  # wait for the terrain, or the crates would fall
        add_bodies(valley.scene)
    for model, body in crates:
        model.position, model.rotation_matrix = body.position, body.rotation_matrix


def blow_up(x, y):
    """Blows up the crate under a pixel. Returns False if there is none."""
    model = valley.scene.pick(x, y)[0]
    if not model:
        return False
    center = model.position - vector(0, 0.5, 0)
    valley.scene.explode(center, 2.2, 30)
    audio.play_event("valley/camp/crates", 1.0, center)
    direction = hero.hero.position - center
    if direction.length < 2.5:
        direction.normalize()
        hero.knock_over((direction + vector(0, 1, 0)) * 60)
    return True
