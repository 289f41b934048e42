# 1. The scene. Its file contains the terrain, the sky and its light, the camp, the trees, and the grass.
import render
from math3d import vector

NAV_MESH = "hero"  # the name of the mesh on which the hero finds paths

scene = None


def enter():
    global scene
    import collision
    import world
    collision.set_default_margin(0.02)  # for scenes in which one unit is one meter
    scene = world.scene("valley.scn")
    world.set_water_technique(render.EXT_TECH_ADVANCED_WATER)  # water with reflections
    world.set_active_scene(scene)  # draws the scene, and keeps a reference to it
    scene.vegetation_enable = True
    scene.scene_detour.add_mesh(NAV_MESH)
    scene.scene_detour.load_config(NAV_MESH, "ways.xml")
    scene.detour_auto_build = True  # builds the navigation mesh from the terrain and the models as they load
    scene.viewer_position = vector(0, 0, 0)  # the terrain loads around this position
    scene.enable_render(False)  # hide the scene until then, or its trees would float in the air
    return scene


def step():
    if scene.get_progress() == 1:
        scene.enable_render(True)


def on_ground(position):
    height = scene.terrain.get_height(position)[0]
    return vector(position.x, height or 0, position.z)  # the height is None until the terrain is loaded


def find_ground(x, y):
    """Returns the position on the ground under a pixel, or None."""
    return scene.terrain.hit_by_ray(*scene.active_camera.screen_to_world(x, y))[1]


def find_path(start, goal):
    """Returns the corners of the path. If the goal cannot be reached, the path ends as close to it as possible."""
    return list(scene.scene_detour.get_path(NAV_MESH, start, goal) or [])
