# Changes random houses of a city in many ways. After everything is undone, drawing must cost as much as before.
import os
import random

import game3d
import playing
import profiling
import render
from math3d import vector
from playing import look

SIDE = 16  # houses per side
FRAMES = int(os.environ.get("FRAMES", 200))


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def build():
    global city
    city = world.scene()
    city.ambient_color = 0xffa0a0a0
    city.background_color = 0xff204060
    camera = city.create_camera(True)
    camera.set_perspect(60, 1.5, 1, 200)
    camera.set_placement(vector(0, 14, -34), vector(0, -14, 34), vector(0, 1, 0))
    sun = world.light(world.LIGHT_TYPE_DIRECTION, city)
    sun.direction, sun.diffuse = vector(1, -2, 1.5), (1.0, 1.0, 1.0)
    for index in range(SIDE * SIDE):
        house = world.model("yard/crate.gim", city)
        house.position = vector(index % SIDE - SIDE / 2 + 0.5, 0, index / SIDE - SIDE / 2 + 0.5) * 3
        city.add_to_group(house, "autohide")
    world.set_active_scene(city)


# --- Each function changes a house, and returns a function that undoes the change

def colored(house):
    house.all_materials.set_var("DiffuseMtl", (random.random(), 0.5, 0.5, 1.0))
    return lambda: house.all_materials.reset()


def recolored(house):
    """A value that is the same as in the file does not count as a change."""
    materials = house.all_materials
    materials.set_var("DiffuseMtl", (random.random(), 0.5, 0.5, 1.0))
    materials.transparent_mode = 2

    def end():
        materials.set_var("DiffuseMtl", (1.0, 1.0, 1.0, 1.0))
        materials.transparent_mode = 1
    return end


def with_own_materials(house):
    """A model that has been changed once has its own materials, whatever their values are."""
    house.all_materials.transparent_mode = 1
    house.get_sub_material(0).set_var("DiffuseMtl", (0.3, 0.3, 1.0, 1.0))
    return lambda: house.all_materials.reset(True, True)


def furnished(house):
    """Adds another mesh, for which the same value is a change."""
    house.add_mesh("yard/dark.gim")
    house.all_materials.set_var("DiffuseMtl", (1.0, 1.0, 1.0, 1.0))
    return lambda: house.remove_mesh("yard/dark.gim")


def painted(house):
    house.all_materials.diffuse = 0xff102030
    return lambda: house.all_materials.reset(True, True)


def with_kept_material(house):
    """A script that keeps a reference to a material can change it even after a reset."""
    house.all_materials.set_var("DiffuseMtl", (1.0, 0.5, 0.5, 1.0))
    material = house.get_sub_material(0)
    house.all_materials.reset()
    material.set_var("DiffuseMtl", (0.3, 1.0, 0.3, 1.0))
    return lambda: house.all_materials.reset(True, True)


def transparent(house):
    house.alpha, house.all_materials.transparent_mode = 100, 2

    def end():
        house.alpha, house.all_materials.transparent_mode = 255, 0
    return end


def thin(house):
    house.alpha = 100
    return lambda: setattr(house, "alpha", 255)


def with_light_macro(house):
    """Sets the value that the macro already has without a light that casts shadows."""
    house.all_materials.set_macro("SHADOW_MAP_ENABLE", "FALSE")
    house.all_materials.rebuild_tech()
    return lambda: house.all_materials.reset()


def shadowed(house):
    """Macros that the engine sets must still change, even if the house has been recolored."""
    house.receive_shadow = True
    return lambda: setattr(house, "receive_shadow", False)


def hidden(house):
    house.visible = False
    return lambda: setattr(house, "visible", True)


def outlined(house):
    house.show_ext_technique(render.EXT_TECH_OUTLINE, True)
    return lambda: house.show_ext_technique(render.EXT_TECH_OUTLINE, False)


def enchanted(house):
    spell = world.sfx("spell.sfx")
    spell.set_parent(house)
    return lambda: spell.valid and spell.destroy()


CHANGES = colored, recolored, with_own_materials, furnished, painted, with_kept_material, transparent, \
    thin, with_light_macro, shadowed, hidden, outlined, enchanted


def measure():
    for frame in range(3):
        yield
    global seen, draws
    seen = yield look()
    draws = profiling.get_dp_num()


def scenario():
    random.seed(5)
    build()
    yield measure()
    fresh, few = seen, draws
    yield playing.save("fresh.png")
    houses = city.get_models()

    for change in CHANGES:
        ends = [change(house) for house in houses[::3]]
        yield
        yield measure()
        many = draws
        yield playing.save("%s.png" % change.__name__)
        for end in ends:
            end()
        yield measure()
        print "%s: %s, and afterwards %s" % (change.__name__, "more draws" if many > few else "no more draws",
                                             "as before" if (seen, draws) == (fresh, few) else "%d draws" % draws)

    # Changing the file's material affects all houses, even if the script got it from a house with an effect.
    red, own = (1.0, 0.2, 0.2, 1.0), (1.0, 1.0, 1.0, 1.0)
    houses[0].get_sub_material(0).set_var("DiffuseMtl", red)
    yield measure()
    all_red = seen
    houses[0].get_sub_material(0).set_var("DiffuseMtl", own)
    end = enchanted(houses[0])
    for frame in range(3):
        yield
    houses[0].get_sub_material(0).set_var("DiffuseMtl", red)
    end()
    yield measure()
    print "repainted through an enchanted house: all are red: %s" % (seen == all_red != fresh)
    houses[1].get_sub_material(0).set_var("DiffuseMtl", own)

    changed = []
    for frame in range(FRAMES):
        for house in random.sample(houses, 8):
            changed.append(random.choice(CHANGES)(house))
        while len(changed) > 60:
            changed.pop(random.randrange(len(changed)))()
        city.hide_models(vector(random.uniform(-20, 20), 0, 20), 0.5, 0.9, 50, 20)
        yield
    yield playing.save("wild.png")
    while changed:
        changed.pop(random.randrange(len(changed)))()
    city.hide_models(city.active_camera.position, 0.1, 0.7, 100, 100)
    for frame in range(60):
        yield
    yield measure()
    yield playing.save("restored.png")
    print "fresh: %d draws; after it all: %d; the same picture: %s" % (few, draws, seen == fresh)

    for house in houses:
        house.all_materials.set_technique(render.TECH_TYPE_EFFECT, "shader/red.fx::TShader")
    yield measure()
    covered = len(seen.pixels) - fresh.count(0x204060)
    print "in a shader of the game: all houses are red: %s" % (abs(seen.count(0xff0000) - covered) < 0.01 * covered)
