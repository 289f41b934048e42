"""Changes the graphics options and the settings of three rooms in random order. After each round another client starts,
gets only the final state, and must show the same picture."""
import array
import os
import random

import game3d
import playing
import render
from math3d import vector

ROUNDS = 6
MOSTLY = True, True, False
FILES = None, "glow.xml", "haze.xml"  # post-processing files of the rooms
OPTIONS = {
    "shadows": MOSTLY,
    "effects": MOSTLY,
    "bloom": MOSTLY,
    "blur": MOSTLY,
    "depth of field": MOSTLY,
    "resolution": ("full", "half", "dynamic"),
    "lighting": ("forward", "deferred"),
}
WISHES = {"sun throws shadows": MOSTLY, "roof throws one": MOSTLY, "ground takes them": MOSTLY}


def set_resolution(value):
    render.set_render_rate(0.5 if value == "half" else 1)
    render.enable_dynamic_resolution_rendering(value == "dynamic")
    render.set_dynamic_resolution_rendering(0.5)


def set_option(name, value):
    if name == "shadows":
        world.enable_shadowmap(value)
    elif name == "effects":
        render.enable_postprocess(value)
    elif name == "resolution":
        set_resolution(value)
    elif name == "lighting":
        render.enable_defered_lighting(value == "deferred")
    else:
        stage = {"bloom": "bloom", "blur": "gaussian_blur", "depth of field": "dof"}[name]
        render.set_post_process_active(stage, value, 0)


class Room(object):
    def __init__(self, number):
        self.scene = scene = world.scene()
        scene.background_color = (0xff402020, 0xff204020, 0xff202040)[number]
        camera = scene.create_camera(True)
        camera.set_placement(vector(0, 40, -160), vector(0, -20, 160), vector(0, 1, 0))
        self.ground, self.roof = self.add_slab(vector(0, 0, 0), 30), self.add_slab(vector(10 * number, 30, 0), 4)
        self.sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
        self.sun.direction = vector(1, -1, 0)
        self.sun.set_shadow_caster_info(0, 0)
        if FILES[number]:
            scene.load_postprocess(FILES[number])

    def add_slab(self, position, size):
        slab = world.model("yard/floor.gim", self.scene)
        slab.position, slab.scale = position, vector(size, 1, size)
        return slab

    def wish(self, name, value):
        if name == "sun throws shadows":
            self.sun.enable_shadow = value
        elif name == "roof throws one":
            self.roof.cast_shadow = value
        else:
            self.ground.receive_shadow = value


class House(object):
    """The whole state: the options, a stage that scripts switch, and three rooms, one of which is visible."""

    def __init__(self):
        self.rooms = [Room(number) for number in range(3)]

    def apply(self, change):
        what, name, value = change
        if what == "option":
            set_option(name, value)
        elif what == "blur":
            render.set_post_process_active("gaussian_blur", value, 1)
        elif what == "enter":
            world.set_active_scene(self.rooms[value].scene)
        else:
            self.rooms[what].wish(name, value)


def choose(dice):
    changes = [("option", name, dice.choice(values)) for name, values in sorted(OPTIONS.items())]
    for room in range(3):
        changes += [(room, name, dice.choice(values)) for name, values in sorted(WISHES.items())]
    return changes + [("blur", None, dice.choice(MOSTLY)), ("enter", None, dice.randrange(3))]


def last_state(number):
    return choose(random.Random(number))


def show_last_state(number):
    house = House()
    for change in last_state(number):
        house.apply(change)
    yield
    picture = yield playing.look()
    with open("picture", "wb") as made:
        array.array("I", picture.pixels).tofile(made)


def start_second_client(number):
    folder = "fresh%d" % number
    os.mkdir(folder)
    for name in "res", "script", "kivo.xml":
        os.symlink("../" + name, folder + "/" + name)
    assert os.system('cd %s && exec "%s" %d >output.txt 2>&1' % (folder, os.readlink("/proc/self/exe"), number)) == 0
    pixels = array.array("I")
    with open(folder + "/picture", "rb") as made:
        pixels.fromstring(made.read())
    return pixels.tolist()


def fill_the_window(house):
    house.apply(("enter", None, 0))
    corners = []
    for resolution in OPTIONS["resolution"]:
        set_resolution(resolution)
        yield
        picture = yield playing.look()
        corners.append(picture.at(picture.width - 1, picture.height - 1) != picture.at(0, 0))
    print "the ground reaches the corner:", corners


def scenario():
    dice = random.Random("any order")
    house = House()
    yield fill_the_window(house)
    shades = set()
    for number in range(ROUNDS):
        for change in dice.sample(choose(dice), 12):
            house.apply(change)
            if dice.random() < 0.3:
                yield
        room = dice.randrange(3)
        house.rooms[room].scene.destroy()
        house.rooms[room] = Room(room)
        changes = last_state(number)
        dice.shuffle(changes)
        for change in changes:
            house.apply(change)
            if dice.random() < 0.2:
                yield
        yield
        picture = yield playing.look()
        shades.add(tuple(picture.pixels))
        fresh = start_second_client(number)
        differences = sum(a != b for a, b in zip(picture.pixels, fresh))
        print "round %d: %d pixels differ from a fresh start" % (number, differences)
        if differences:
            print "the state:", last_state(number)
    print "pictures that differ from each other:", len(shades)


def init(argument):
    global fresh
    fresh = argument
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(show_last_state(int(fresh)) if fresh else scenario())
