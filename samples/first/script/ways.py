# Ways across the meadow, round the crates, the fire and the trees.
import math

from math3d import vector

import yard

MESH = "meadow"
FLOOR_RADIUS = 5.6


def find_ground(x, y):
    """Under a pixel, or None."""
    return yard.scene.terrain.hit_by_ray(*yard.scene.active_camera.screen_to_world(x, y))[1]


def on_ground(place):
    is_paved = math.hypot(place.x, place.z) < FLOOR_RADIUS
    return vector(place.x, yard.GROUND if is_paved else yard.scene.terrain.get_height(place)[0], place.z)


def find(start, goal):
    """Its corners, or None. The crates tumble, and the mesh is small: it is built anew for each way."""
    navigation = yard.scene.scene_detour
    if navigation.add_mesh(MESH):
        navigation.load_config(MESH, "yard/robot_ways.xml")
    navigation.rebuild(MESH)
    navigation.mark_unwalkable(MESH, vector(7, yard.GROUND, 0))  # the crates' tops, and their insides
    return navigation.get_path(MESH, start, goal, 0)
