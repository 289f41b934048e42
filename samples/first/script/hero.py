# 2. The hero. He walks to where the player clicks, and runs if that is far.
import math

from math3d import vector

import valley

GAITS = "stand", "walk", "run"
STRIDES = 0, 1.13, 2.31  # metres in a round of each clip, at which his feet do not slide
ROUNDS = 3, 1, 0.64      # seconds; mixed, they take the mean
GETTING_UP = 0.6  # seconds
UP = vector(0, 1, 0)

hero = None
ring = None    # where he is sent to
gaits = []     # the clip of each, and how much of it there is in his motion
way = []       # the corners that are still ahead
pace = 0.0     # 0 stands, 1 walks, 2 runs
heading = 0.0  # radians, 0 along z
down = 0.0     # for how many seconds he still lies on the ground


def enter(scene):
    global hero, ring, way, down
    import world
    hero, way, down = world.model("hero/hero.gim", scene), [], 0.0
    hero.receive_shadow = True
    hero.veg_hitter_enable, hero.veg_hitter_radius = True, 0.6  # the grass bends before him
    hero.bind("lantern", world.sfx("hero/lantern.sfx"))
    hero.play_sound_on_trigger("valley/hero/step", "walk", "step")
    hero.play_sound_on_trigger("valley/hero/step", "run", "step")
    ring = world.sfx("camp/goal.sfx", scene=scene)
    ring.shutdown()  # until he is sent somewhere
    blend_gaits(hero.get_animator())
    place(vector(0.2, 0, 0))


def blend_gaits(animator):
    body = animator.CreateNode("Blend")
    body.SynchronizeChildren()  # the left foot comes down at the same time in all of them
    del gaits[:]
    for gait in GAITS:
        clip = animator.CreateNode("Source")
        clip.clipName = gait
        gaits.append((clip, body.AddChild(clip)))
    animator.SetAnimationTree(body)


def place(spot):
    hero.set_placement(valley.on_ground(spot), vector(math.sin(heading), 0, math.cos(heading)), UP)


def walk_to(goal):
    global way
    way = valley.find_way(hero.position, goal)[1:]
    if way:
        ring.position = way[-1] + UP * 0.06
        ring.restart()


def step(seconds):
    if down:
        lie(seconds)
    else:
        speed = change_pace(steer(seconds) if way else 0, seconds)
        place(hero.position + vector(math.sin(heading), 0, math.cos(heading)) * (speed * seconds))


def steer(seconds):
    """Turns him to the next corner. Answers the pace that suits the way ahead."""
    global heading
    ahead = way[0] - hero.position
    ahead.y = 0
    left = ahead.length + sum((b - a).length for a, b in zip(way, way[1:]))
    turn = (math.atan2(ahead.x, ahead.z) - heading + math.pi) % (2 * math.pi) - math.pi
    heading += turn * min(8 * seconds, 1)
    if ahead.length < 0.25:
        del way[0]
    return min(0.7 + 0.5 * left, 2) * max(math.cos(turn), 0.2)  # slower towards the end, and in bends


def change_pace(wanted, seconds):
    """Answers his speed."""
    global pace
    pace += max(-5 * seconds, min(wanted - pace, 3 * seconds))
    shares = [max(0, 1 - abs(pace - index)) for index in range(len(GAITS))]
    for index, (clip, part) in enumerate(gaits):
        part.targetWeight = shares[index]
        clip.ignoreEvent = pace > index  # the next faster one has the same steps, and two at once are too loud
    stride, length = [sum(share * part for share, part in zip(shares, parts)) for parts in (STRIDES, ROUNDS)]
    return stride / length


def knock_over(blow):
    """His bones fall as bodies do, and after a while he gets up."""
    global down, pace
    if not down:
        hero.physics_enable = True
        hero.apply_impulse(blow)
        down, pace = 3.0, 0.0
        change_pace(0, 0)  # else he would run for a frame once he is up
        del way[:]


def lie(seconds):
    global down
    import world
    down = max(down - seconds, 0)
    if not hero.physics_enable:
        if not down:
            hero.get_animator().ActivateAnimationTree()  # which the clip has switched off
        return
    place(hero.get_bone_matrix("hip", world.SPACE_TYPE_WORLD).translation)
    if down < GETTING_UP:
        down, hero.physics_enable = GETTING_UP, False
        hero.play_animation("stand", int(1000 * GETTING_UP), world.TRANSIT_TYPE_CROSS)
