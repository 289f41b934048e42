import render
from math3d import vector

from init import find, take, wait


def land():
    """The terrain as the player sees it from a hill."""
    exec find("def write_image") + find("# A tree: ") in {}
    world.set_water_technique(render.EXT_TECH_SIMPLE_WATER)  # the default, unlike in the sample
    game = {}
    exec find("def walk") in game
    while game["scene"].get_progress() < 1:
        game["walk"]()
        yield
    game["walk"]()
    game["camera"].set_placement(vector(-40, 11, -64), vector(0.5, -0.16, 1), vector(0, 1, 0))
    yield wait(1)
    yield take("your-land.jpg", 800, 450)


PICTURES = land,
