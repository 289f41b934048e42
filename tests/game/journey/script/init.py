# Ten minutes in a large terrain. A hero walks around the lake, fights at each of its four camps
# and flies over the hills, while day, night and mist come and go. A scout on the other side of
# the lake is a second viewer, and the meadow is a second scene. JOURNEY_SPEED sets how many
# minutes of the game pass in one real minute. With 1, it plays at normal speed, as a player would
# see it.
import math
import os
import time

import game3d
import playing
from math3d import vector

import hours
import land
import watch

SPEED = float(os.environ.get("JOURNEY_SPEED", 12))
PATIENCE = 60 if SPEED > 1 else 0  # seconds to wait for terrain; at high speed, the loader has too little time
PLACE = vector(800, 12, -300)  # position of the terrain in the world
ROUNDS, STATIONS = 4, 12

played = 0.0
camera = hero = None


def init(argument):
    for name in "world", "terrain", "collision", "detour":
        game3d.load_plugin(name + ".dll")


def start():
    import render
    game3d.set_scene_delta_time(SPEED * 1000.0 / game3d.get_frame_rate())
    playing.play(scenario())
    play_on = render.logic

    def step():
        watch.step()
        play_on()
    render.logic = step


def scenario():
    global camera, hero
    import collision
    import people
    import world
    collision.set_default_margin(0.02)  # a unit is one meter
    scene = land.enter(PLACE)
    camera = scene.create_camera(True)
    camera.set_perspect(50, camera.aspect, 0.5, 500)
    meadow = world.scene("meadow/meadow.scn")
    meadow.viewer_position = vector(0, 0, 0)
    meadow.create_camera(True).set_placement(vector(9, 4, -9), vector(-1, -0.3, 1), land.UP)
    world.set_active_scene(scene)
    yield arrive()
    hero = people.Walker("the hero", "hero/hero.gim", land.station(0), "run", 3.6)

    for number in range(ROUNDS):
        yield walk(number, "night" if number % 2 else "day")
        yield fight(number)
        world.set_active_scene(meadow)
        yield pass_time(9)
        yield playing.save("%d_meadow.png" % number)
        world.set_active_scene(scene)
        yield fly(number)

        scene.viewer_position = PLACE * 10
        yield arrive()
        for frame in range(60):  # objects that have been left behind are deleted little by little
            yield
        watch.finish_round()
        scene.viewer_position = hero.position
        yield arrive()
    watch.end()
    print "What was wrong in %d seconds: %s" % (round(played), watch.problems)


def arrive():
    return playing.until(lambda: land.scene.get_progress() == 1)


def pass_time(seconds, *steps):
    """Each step is a function that gets the length of the frame in seconds."""
    global played
    frame = SPEED / game3d.get_frame_rate()
    for i in range(int(round(seconds / frame))):
        for step in steps + (hours.step,):
            step(frame)
        played += frame
        yield
        is_there, end = lambda: land.surrounds(land.scene.viewer_position), time.time() + PATIENCE
        yield playing.until(lambda: is_there() or time.time() > end)
        if not is_there():
            watch.report("the land is not there yet")


def look(eye, target):
    ground = land.height(eye)
    eye.y = max(eye.y, (eye.y if ground is None else ground) + 0.6)
    camera.set_placement(eye, target - eye, land.UP)


def follow(seconds):
    look(hero.position - hero.heading * 6.5 + vector(0, 2.6, 0), hero.position + vector(0, 1.3, 0))
    land.scene.viewer_position = hero.position


def walk(number, hour):
    """There is mist on a part of the way. The scout walks the same way on the other side of the lake."""
    import people
    scene, first = land.scene, number * STATIONS
    opposite = first + land.STATIONS / 2
    viewer = scene.add_viewer(land.station(opposite))
    yield arrive()
    scout = people.Walker("the scout", "robot/robot.gim", land.station(opposite), "run", 3.6)
    for part, air in enumerate([hour, "mist", "mist", hour]):
        hours.change(air, 5)
        hero.go(land.station(first + 3 * part + 3))
        scout.go(land.station(opposite + 3 * part + 3))
        yield pass_time(19, hero.step, scout.step, follow, lambda seconds: scene.update_viewer(viewer, scout.position))
        yield playing.save("%d_walk%d.png" % (number, part))
        if hours.is_misty() != (air == "mist"):
            watch.report("the mist does not come and go")

    place = scout.position
    scout.model.destroy()
    scene.remove_viewer(viewer)
    yield arrive()
    if land.has_anything(place):
        watch.report("something is left where the scout was")


def fight(number):
    import people
    foes, bolts = [], []

    def step(seconds):
        if len([foe for foe in foes if not foe.down]) < 3:
            angle = 2.4 * len(foes) + played
            foes.append(people.Foe(hero.position + vector(math.cos(angle), 0, math.sin(angle)) * 13, hero))
        if not bolts:
            foe = min([foe for foe in foes if not foe.down], key=lambda foe: (foe.position - hero.position).length)
            hero.face(foe.position)
            hero.stand(hero.position)
            bolts.append(people.Bolt(hero, foe))
        bolts[:] = [bolt for bolt in bolts if bolt.step(seconds)]
        for foe in foes[:]:
            foe.step(seconds)
            if foe.down > 4:
                foes.remove(foe)
                foe.vanish()

    hero.model.play_animation("stand")
    yield pass_time(20, step, follow)
    yield playing.save("%d_fight.png" % number)
    yield pass_time(5, step, follow)
    for thing in [foe.model for foe in foes] + [bolt.light for bolt in bolts]:
        thing.destroy()
    hero.model.play_animation("run")


def fly(number):
    """Flies out over the hills and back, behind a comet."""
    import world
    comet = world.sfx("magic/spell.sfx", scene=land.scene)
    start = hero.position
    out = start - PLACE
    out.y = 0
    out.normalize()
    aside = vector(out.z, 0, -out.x)
    flight = {"way": 0.0, "height": start.y + 3}

    def at(way):
        angle = 2 * math.pi * way
        return start + out * (105 * (1 - math.cos(angle))) + aside * (105 * math.sin(angle))

    def step(seconds):
        flight["way"] += seconds / 40
        places = [at(flight["way"] + ahead) for ahead in (0, 0.025, 0.05)]
        wanted = max(land.put_on_ground(place).y for place in places) + 12
        flight["height"] += (wanted - flight["height"]) * min(seconds, 1)
        eye, target = places[0], places[-1]
        eye.y, target.y = flight["height"], flight["height"] - 6
        comet.position = eye + (target - eye) * 0.25
        look(eye, target)
        land.scene.viewer_position = eye

    yield pass_time(18, step)
    yield playing.save("%d_flight.png" % number)
    yield pass_time(22, step)
    comet.destroy()
