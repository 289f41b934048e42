# The terrain, and checks of what must be loaded around a viewer.
from math3d import vector

WAYS = "people"
STATIONS = 48  # along the road around the lake, about 22 meters apart
RANGE = 150    # of the terrain around a viewer
UP = vector(0, 1, 0)

scene = None


def enter(place):
    """All settings of the viewer must be made before the terrain is loaded."""
    global scene
    import world
    scene = world.scene()
    scene.terrain_range = scene.view_range = RANGE
    scene.viewer_position = place + vector(158, 0, 0)
    scene.detour_auto_build = scene.vegetation_enable = True
    assert scene.load("wilds/wilds.scn", place, True)[0]
    scene.scene_detour.add_mesh(WAYS)
    assert scene.scene_detour.load_config(WAYS, "ways.xml")
    return scene


def station(number):
    return scene.get_preset_camera("road%d" % (number % STATIONS)).translation


def height(place):
    """Returns None if no terrain is loaded there."""
    return scene.terrain.get_height(place)[0]


def put_on_ground(place):
    return vector(place.x, height(place) or 0, place.z)


def surrounds(place):
    """True if there is terrain on all sides."""
    far = RANGE - 64  # one chunk less
    return None not in [height(place + vector(x, 0, z) * far) for x in (-1, 0, 1) for z in (-1, 0, 1)]


def has_anything(place):
    """True if there is terrain, a navigation mesh or a model."""
    return (height(place) is not None or scene.scene_detour.get_height(WAYS, place.x, place.z) is not None or
            any((model.world_position - place).length < 20 for model in scene.get_models()))
