# A level refers to an engine object, and the object refers back to the level. When the game drops the level, both must
# be freed. Tests this for all types, and for all members and containers that can create such a cycle. Members whose
# calls wait in the game's queue are exceptions, see docs/ownership.md. `expected` lists them.
import gc
import weakref

import careless
import playing
import specimens
import surface
from math3d import vector

tied = []  # tuples: how the cycle was created, and a weak reference to the level
left = set()


class Level(object):
    def __init__(self, how, thing):
        self.thing = thing
        tied.append((how, weakref.ref(self)))

    def on_event(self, *arguments):
        pass

    def fail(self):
        raise ValueError("on purpose")


def init(argument):
    surface.load_plugins()


def start():
    playing.play(scenario())


def tie(title, member, owner, reach):
    """Calls the member several times, each time with a method of a level in place of another argument."""
    if title in careless.LEFT_OUT or title.startswith("social.channel."):  # there is only one channel
        return
    probe = owner()
    forms = careless.find_forms(member, lambda form: careless.attempt(reach, (probe, [make() for make in form])))
    for form in forms:
        for place in range(len(form)):
            level = Level(title, owner())
            given = [make() for make in form]
            given[place] = level.on_event
            if careless.attempt(reach, (level.thing, given)):
                tied.pop()


def own(kind, *arguments):
    """Creates an object of a Python subclass, so that it can refer to its level."""
    return type(kind.__name__, (kind,), {})(*arguments)


def contents():
    """Functions that create a container and an object in it."""
    import collision, physics2d, render, world, world2d
    crate = "yard/crate.gim"
    box = lambda: own(collision.col_object, collision.BOX, vector(1, 1, 1))
    image = lambda: own(world2d.image2d, render.texture(specimens.PICTURE))

    def room():
        scene = world.scene()
        return scene, own(world.model, crate, scene)

    def hung():
        bearer = world.model(crate, None)
        child = own(world.model, crate, None)
        child.set_parent(bearer)
        return bearer, child

    def shown():
        scene, model = room()
        return world2d.sceneobj2d(scene), model

    def collided(scene, add):
        thing = box()
        add(scene).add_object(thing)
        return scene, thing

    def drawn():
        canvas, thing = world2d.canvas(), image()
        canvas.add_object(thing)
        return canvas, thing

    def simulated():
        flat, thing = physics2d.scene(), own(physics2d.object, physics2d.SPHERE, 1)
        flat.add_object(thing)
        return flat, thing

    return [room, hung, shown, drawn, simulated, lambda: collided(collision.scene_col(), lambda scene: scene),
            lambda: collided(world.scene(), lambda scene: scene.scene_col)]


def callbacks():
    """Cycles through callbacks that no member of the object's own type can create."""
    import _timer, game3d, world

    def moving(level):
        scene, model = world.scene(), world.model("robot/robot.gim", None)
        scene.add_object(model)
        model.move_to(vector(9, 0, 0), 0.001, level.on_event)
        return scene

    def animated(level):
        model = world.model("robot/robot.gim", None)
        tree = model.get_animator().CreateNode("Blend")
        leaf = tree.AddChild(model.get_animator().CreateNode("Source"))
        node = model.get_animator().CreateNode("Source")
        node.SetExitTimeCallback(0.5, level.on_event)
        tree.AddChild(node)
        model.get_animator().SetAnimationTree(tree)
        return model, leaf

    def failed(level):
        game3d.delay_exec(0, Level.fail, (level,))
        return world.model("robot/robot.gim", None)

    def outside(level):
        model = world.model("robot/robot.gim", None)
        model.lod_callback = level.on_event
        return model

    def timed(level):
        return _timer.WeakTimerPersist(9, level.on_event)

    return [moving, animated, failed, outside, timed]


def drop():
    """Replaces the stage, and records which levels still exist after some frames."""
    specimens.stage = specimens.Stage()
    for _ in range(240):  # one second, because one callback only comes after an image has been saved
        if any(level() for how, level in tied):
            yield
            gc.collect()
    left.update(how for how, level in tied if level())
    del tied[:]


def scenario():
    yield careless.gather()
    for fill in contents():
        holder, held = fill()
        held.level = Level("%s in %s" % (type(held).__name__, type(holder).__name__), holder)
        del holder, held
    for make in callbacks():
        level = Level(make.__name__, None)
        level.thing = make(level)
        del level
    yield drop()

    kinds, count = surface.kinds(), 0
    for kind in kinds:
        heirs = [made for made in kinds if made in careless.makers and issubclass(made, kind)]
        for title in careless.walk(kind, careless.makers[heirs[0]], tie) if heirs else ():
            careless.write_journal(title)
        count += len(tied)
        yield drop()
    print "Tied in many ways:", count > 100
    print "Left: %s." % ", ".join(sorted(left))

    # The game ends with a level that is part of a cycle.
    import world
    scene = world.scene()
    hero = own(world.model, "yard/crate.gim", scene)
    hero.level = Level("the last", scene)
    world.set_active_scene(scene)
    yield
