# 2. The hero walks to where the player clicks, and runs if it is far.
import math

from math3d import vector

import valley

GAITS = "stand", "walk", "run"
STRIDES = 0, 1.13, 2.31  # meters per cycle of each animation. Other values would make the feet slide
ROUNDS = 3, 1, 0.64      # seconds per cycle. A blend of two animations takes the weighted mean
GETTING_UP = 0.6  # seconds
UP = vector(0, 1, 0)

hero = None
ring = None    # the effect that marks the goal
gaits = []     # for each gait: its animation node, and the input of the blend that has its weight
way = []       # the corners of the path that are still ahead
pace = 0.0     # 0 is standing, 1 walking, 2 running
heading = 0.0  # radians. 0 is along the z axis
down = 0.0     # seconds until the hero is on his feet again


def enter(scene):
    global hero, ring, way, down
    import world
    hero, way, down = world.model("hero/hero.gim", scene), [], 0.0
    hero.receive_shadow = True
    hero.veg_hitter_enable, hero.veg_hitter_radius = True, 0.6  # the grass bends away from the hero
    hero.bind("lantern", world.sfx("hero/lantern.sfx"))
    hero.play_sound_on_trigger("valley/hero/step", "walk", "step")
    hero.play_sound_on_trigger("valley/hero/step", "run", "step")
    ring = world.sfx("camp/goal.sfx", scene=scene)
    ring.shutdown()  # hide it until the player clicks
    blend_gaits(hero.get_animator())
    place(vector(0.2, 0, 0))


def blend_gaits(animator):
    body = animator.CreateNode("Blend")
    body.SynchronizeChildren()  # all gaits put the same foot down at the same time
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
    """Turns the hero towards the next corner. Returns the pace for the rest of the path."""
    global heading
    ahead = way[0] - hero.position
    ahead.y = 0
    left = ahead.length + sum((b - a).length for a, b in zip(way, way[1:]))
    turn = (math.atan2(ahead.x, ahead.z) - heading + math.pi) % (2 * math.pi) - math.pi
    heading += turn * min(8 * seconds, 1)
    if ahead.length < 0.25:
        del way[0]
    return min(0.7 + 0.5 * left, 2) * max(math.cos(turn), 0.2)  # slower near the goal and in turns


def change_pace(wanted, seconds):
    """Changes the pace gradually towards `wanted`. Returns the speed in meters per second."""
    global pace
    pace += max(-5 * seconds, min(wanted - pace, 3 * seconds))
    shares = [max(0, 1 - abs(pace - index)) for index in range(len(GAITS))]
    for index, (clip, part) in enumerate(gaits):
        part.targetWeight = shares[index]
        # While two gaits are blended, only the faster one plays the sounds of steps. Both at once would be too loud.
        clip.ignoreEvent = pace > index
    stride, length = [sum(share * part for share, part in zip(shares, parts)) for parts in (STRIDES, ROUNDS)]
    return stride / length


def knock_over(blow):
    """Lets the hero fall like a physics body. After three seconds he is on his feet again."""
    global down, pace
    if not down:
        hero.physics_enable = True
        hero.apply_impulse(blow)
        down, pace = 3.0, 0.0
        change_pace(0, 0)  # otherwise he would run for one frame after getting up
        del way[:]


def lie(seconds):
    global down
    import world
    down = max(down - seconds, 0)
    if not hero.physics_enable:
        if not down:
            hero.get_animator().ActivateAnimationTree()  # play_animation has switched it off
        return
    place(hero.get_bone_matrix("hip", world.SPACE_TYPE_WORLD).translation)
    if down < GETTING_UP:
        down, hero.physics_enable = GETTING_UP, False
        hero.play_animation("stand", int(1000 * GETTING_UP), world.TRANSIT_TYPE_CROSS)
