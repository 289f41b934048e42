# Each event in a character's animations is reported once, at any frame rate, and even if the character then leaves.
import random

import game3d
import playing
from math3d import vector

import desktop
import game

random.seed(1)
FRAMES = [("at 60 frames", lambda: 1000 / 60.0), ("at 30 frames", lambda: 1000 / 30.0),
          ("at uneven frames", lambda: random.uniform(3, 60))]


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def open_scene():
    scene = world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    return scene


def frames(count):
    for _ in range(count):
        yield


class Listener(object):
    """Counts its calls, and runs a function each time."""

    def __init__(self, act=lambda model: None):
        self.act, self.count = act, 0

    def __call__(self, model, *arguments):
        self.count += 1
        self.act(model)


def go_on(hero):
    """What a key press does. All of these continue the walk animation."""
    if random.random() < 0.5:
        return hero.play_animation("walk", random.choice((0, 200)), world.TRANSIT_TYPE_CROSS, -1)
    hero.play_anim_group([("walk", 0, 1, -1, -1), ("wave", 1, 1, random.choice((0, -1)), -1)], 200)


def walk(name, frame_time):
    scene, steps, ends, rounds = open_scene(), Listener(), Listener(), Listener()
    hero, other, gun = [world.model("robot/robot.gim", scene) for _ in range(3)]
    hero.register_action_key_event("step", steps)
    hero.register_on_end_event(ends)
    hero.play_animation("walk", 0, world.TRANSIT_TYPE_NONE)
    other.register_on_transit_event(rounds)
    other.play_animation("stand", 0, world.TRANSIT_TYPE_NONE)
    # Each animation reaches its end within its first frame, and its event starts the next one.
    shots = Listener(lambda model: model.play_animation("stand", 0, 0, 1495))
    gun.register_on_transit_event(shots)
    shots.act(gun)
    game.on_key = lambda: go_on(hero)
    time = 0
    for _ in range(300):
        if random.random() < 0.3:
            desktop.post((256, ord("W"), 0), (257, ord("W"), 0))
        length = frame_time()
        game3d.set_scene_delta_time(length)
        time += length
        yield
    game.on_key = None
    yield  # the last event is reported, and another frame passes
    for what, count, passed in (("step", steps.count, (time + 250) / 500), ("end", ends.count, (time + length) / 1000),
                                ("round", rounds.count, (time + 10) / 1500), ("shot", shots.count, 301)):
        print "%s: %s" % (name, "each " + what if count == int(passed) else "%d of %d" % (count, passed))


def scenario():
    for name, frame_time in FRAMES:
        yield walk(name, frame_time)
    game3d.set_scene_delta_time(250)
    yield clap()
    yield leave()
    print "The scenario is over."


def clap():
    hero, claps = world.model("robot/robot.gim", open_scene()), Listener()
    hero.register_action_key_event("clap", claps)
    hero.play_animation("wave")
    yield frames(10)
    print "claps:", claps.count


def leave():
    """The character leaves during its own event."""
    ways = [("leaves his scene", lambda model: model.remove_from_parent()),
            ("sees another one", lambda model: open_scene()),
            ("is destroyed", lambda model: model.destroy())]
    for way, go in ways:
        scene = open_scene()
        hero = world.model("robot/robot.gim", scene)
        heard, ended = Listener(go), Listener(go)
        hero.register_action_key_event("step", heard)
        hero.play_animation("walk")
        yield frames(20)
        next_scene = open_scene()
        hero = world.model("robot/robot.gim", next_scene)
        hero.register_seq_end_event(ended)
        hero.play_anim_seq("greeting")
        yield frames(20)
        print "who %s then is heard %d and %d times" % (way, heard.count, ended.count)
