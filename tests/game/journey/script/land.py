# The wilds, and what there must be wherever somebody looks at them.
from math3d import vector

WAYS = "people"
STATIONS = 48  # along the road round the lake, some 22 metres apart
RANGE = 150    # of the land round a viewer
UP = vector(0, 1, 0)

scene = None


def enter(place):
    """All that is set for the viewer comes before the land."""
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
    """None where there is no land."""
    return scene.terrain.get_height(place)[0]


def on_land(place):
    return vector(place.x, height(place) or 0, place.z)


def surrounds(place):
    """Whether there is land on all sides."""
    far = RANGE - 64  # a chunk less
    return None not in [height(place + vector(x, 0, z) * far) for x in (-1, 0, 1) for z in (-1, 0, 1)]


def has_anything(place):
    """Ground, ways, or what stands there."""
    return (height(place) is not None or scene.scene_detour.get_height(WAYS, place.x, place.z) is not None or
            any((model.world_position - place).length < 20 for model in scene.get_models()))
