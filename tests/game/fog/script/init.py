# All kinds of objects take on the color of the fog, in all fog modes, seen from near the ground and from above.
import game3d
import playing
import render
from math3d import vector

RED = 0xffff0000
CLEAR = (1, 1, RED)
FOGS = ((1, 2, RED, 0, 1, 9), (1, 3, RED, 0, 1, 9), (1, 4, RED, 0, 0.1), (1, 5, RED, 0, 1, 9, 1000, 2000))
PLACE = vector(0, 0, 0)
wrong = []


def init(argument):
    for name in "world", "terrain":
        game3d.load_plugin(name + ".dll")


def start():
    global world
    import world
    playing.play(scenario())


def scenario():
    yield objects()
    yield carried_camera()
    yield terrain_scene()
    print "Looks wrong:", wrong


def enter(entered):
    global scene, camera
    scene, camera = entered, entered.create_camera(True)
    scene.background_color, scene.ambient_color = RED, 0xffffffff
    world.set_active_scene(scene)


def check(what, place=PLACE):
    """The object is visible in clear air. With fog, the whole picture has the fog's color."""
    for side, eye in ("below", vector(0, 2, -4)), ("above", vector(0, 9, -4)):
        camera.set_placement(place + eye, eye * -1, vector(0, 1, 0))
        for fog in (CLEAR,) + FOGS:
            scene.set_fog(*fog)
            picture = yield playing.look()
            if (picture.count(RED & 0xffffff) == len(picture.pixels)) == (fog is CLEAR):
                wrong.append("%s from %s in mode %d" % (what, side, fog[1]))


def objects():
    enter(world.scene())
    for deferred in False, True:
        render.enable_defered_lighting(deferred)
        for make in crate, robot, round_shadow, planar_shadow, primitives, decal, puffs, flock:
            things = make()
            for frame in range(20):  # effects need time to start
                yield
            yield check(make.__name__ + " deferred" * deferred)
            for thing in things:
                thing.destroy()
    render.enable_defered_lighting(False)


def carried_camera():
    """The camera's scale must not change the density of the fog."""
    crates = crate()
    scene.set_fog(1, 4, RED, 0, 12)
    camera.set_placement(vector(0, 2, -4), vector(0, -2, 4), vector(0, 1, 0))
    greens = []
    for size, deferred in (1, False), (0.5, False), (2, False), (0.5, True), (2, True):
        render.enable_defered_lighting(deferred)
        camera.scale = vector(size, size, size)
        picture = yield playing.look()
        greens.append(picture.at(picture.width / 2, picture.height / 2) >> 8 & 0xff)
    render.enable_defered_lighting(False)
    if not 0 < max(greens) - 1 <= min(greens):
        wrong.append("a crate for a camera of the sizes 1, 0.5 and 2, and deferred: %s" % greens)
    crates[0].destroy()


def crate():
    return [world.model("yard/crate.gim", scene)]


def robot():
    return [world.model("robot/robot.gim", scene)]


def round_shadow():
    bearer = world.model("robot/robot.gim", scene)
    bearer.add_shadow_round(True, (3, 3))
    return [bearer]


def planar_shadow():
    floor, bearer = world.model("yard/floor.gim", scene), world.model("robot/robot.gim", scene)
    floor.receive_shadow = True
    bearer.show_ext_technique(render.EXT_TECH_PLANE_SHADOW_SHADER, True)
    bearer.show_ext_technique(render.EXT_TECH_PLANE_SHADOW, True)
    return [floor, bearer]


def primitives():
    shape = world.primitives(scene)
    shape.create_poly4([((-1, 1, 0, 0xff00ff00), (1, 1, 0), (1, 0, 0), (-1, 0, 0))])
    return [shape]


def decal():
    mark = scene.create_decal(render.texture("panel/parts.png"))
    mark.scale = vector(4, 2, 4)
    return [mark]


def effect(path):
    fx = world.sfx(path, scene=scene)
    fx.fog_enable = True
    return [fx]


def puffs():
    return effect("puffs.sfx")


def flock():
    return effect("magic/flock.sfx")


def terrain_scene():
    enter(world.scene("meadow/meadow.scn"))
    scene.terrain_range, scene.vegetation_enable, scene.viewer_position = 50, True, PLACE
    while scene.get_progress() < 1:
        yield
    mirror = scene.get_model("pond").world_position
    for what, place in ("grass and trees", vector(6, 0, 4)), ("a mirror", mirror), ("plain water", vector(-3, 0, -14)):
        yield check(what, place)
    world.set_water_technique(render.EXT_TECH_ADVANCED_WATER)
    yield check("mirroring water", vector(-3, 0, -14))
