# 1. The scene. Its file has everything that stands still: the land, the sky and its light, the camp, trees and grass.
import render
from math3d import vector

WAYS = "hero"  # a navigation mesh

scene = None


def enter():
    global scene
    import collision
    import world
    collision.set_default_margin(0.02)  # a unit is a metre
    scene = world.scene("valley.scn")
    world.set_water_technique(render.EXT_TECH_ADVANCED_WATER)  # it mirrors
    world.set_active_scene(scene)  # which keeps it
    scene.vegetation_enable = True
    scene.scene_detour.add_mesh(WAYS)
    scene.scene_detour.load_config(WAYS, "ways.xml")
    scene.detour_auto_build = True  # from the land and what stands on it, as it comes
    scene.viewer_position = vector(0, 0, 0)  # the land comes in round it
    scene.enable_render(False)  # and until it is there, its trees would stand in the air
    return scene


def step():
    if scene.get_progress() == 1:
        scene.enable_render(True)


def on_ground(place):
    height = scene.terrain.get_height(place)[0]
    return vector(place.x, height or 0, place.z)  # there is none before the land has come


def find_ground(x, y):
    """Under a pixel, or None."""
    return scene.terrain.hit_by_ray(*scene.active_camera.screen_to_world(x, y))[1]


def find_way(start, goal):
    """The corners of the way, as near to the goal as one can get."""
    return list(scene.scene_detour.get_path(WAYS, start, goal) or [])
