# 2. The hero walks to where the player clicks, and runs if it is far.
import math

from math3d import vector

import valley

GAITS = "stand", "walk", "run"
STRIDES = 0, 1.2, 2.3     # meters per cycle of each animation. Other values would make the feet slide
CYCLE_TIMES = 3, 1, 0.64  # seconds per cycle. A blend of two animations takes the weighted mean
GETTING_UP = 1.0          # seconds
FEET = "left foot", "right foot"
UP = vector(0, 1, 0)

hero = None
goal_marker = None  # an effect
blend = None        # the animation node that blends the gaits
gaits = []          # for each gait: its animation node, and the input of the blend that has its weight
path = []           # the corners that are still ahead
pace = 0.0          # 0 is standing, 1 walking, 2 running
heading = 0.0       # radians. 0 is along the z axis
time_down = 0.0     # seconds until the hero is on his feet again


def enter(scene):
    global hero, goal_marker, path, time_down
    import world
    hero, path, time_down = world.model("hero/hero.gim", scene), [], 0.0
    hero.receive_shadow = True
    hero.veg_hitter_enable, hero.veg_hitter_radius = True, 0.6  # the grass bends away from the hero
    hero.bind("lantern", world.sfx("hero/lantern.sfx"))
    hero.play_sound_on_trigger("valley/hero/step", "walk", "step")
    hero.play_sound_on_trigger("valley/hero/step", "run", "step")
    goal_marker = world.sfx("camp/goal.sfx", scene=scene)
    goal_marker.shutdown()  # hide it until the player clicks
    blend_gaits(hero.get_animator())
    place(vector(0.2, 0, 0))


def blend_gaits(animator):
    global blend
    blend = animator.CreateNode("Blend")
    blend.SynchronizeChildren()  # all gaits move the same foot at the same time
    del gaits[:]
    for gait in GAITS:
        clip = animator.CreateNode("Source")
        clip.clipName = gait
        gaits.append((clip, blend.AddChild(clip)))
    animator.SetAnimationTree(blend)


def place(position):
    hero.set_placement(valley.on_ground(position), vector(math.sin(heading), 0, math.cos(heading)), UP)


def walk_to(goal):
    global path
    path = valley.find_path(hero.position, goal)[1:]
    if path:
        goal_marker.position = path[-1] + UP * 0.06
        goal_marker.restart()


def step(seconds):
    if time_down:
        stay_down(seconds)
    else:
        speed = change_pace(steer(seconds) if path else 0, seconds)
        place(hero.position + vector(math.sin(heading), 0, math.cos(heading)) * (speed * seconds))


def steer(seconds):
    """Turns the hero towards the next corner. Returns the pace for the rest of the path."""
    global heading
    ahead = path[0] - hero.position
    ahead.y = 0
    distance = ahead.length + sum((b - a).length for a, b in zip(path, path[1:]))
    turn = (math.atan2(ahead.x, ahead.z) - heading + math.pi) % (2 * math.pi) - math.pi
    heading += max(-1.2, min(turn, 1.2)) * min(8 * seconds, 1)  # limited, so that he takes a moment to turn round
    if ahead.length < 0.35:
        del path[0]
    return max(min(distance, 2) * math.cos(turn), 1)  # slower near the goal and in turns


def change_pace(wanted, seconds):
    """Changes the pace gradually towards `wanted`. Returns the speed in meters per second."""
    global pace
    if not pace and wanted:
        blend.phase = 0  # start with one foot beside the other
    # He only leaves a walk when one foot passes the other, at the phases 0 and 0.5. Otherwise, both feet would slide.
    if pace != 1 or blend.phase % 0.5 < 0.1:
        pace += max(-5 * seconds, min(wanted - pace, 5 * seconds))
    weights = [max(0, 1 - abs(pace - index)) for index in range(len(GAITS))]
    for index, (clip, blend_input) in enumerate(gaits):
        blend_input.targetWeight = weights[index]
        # While two gaits are blended, only the faster one plays the sounds of steps. Both at once would be too loud.
        clip.ignoreEvent = pace > index
    stride = sum(weight * value for weight, value in zip(weights, STRIDES))
    return stride / sum(weight * value for weight, value in zip(weights, CYCLE_TIMES))


def knock_over(impulse):
    """Lets the hero fall like a physics body. After three seconds he is on his feet again."""
    global time_down, pace
    if not time_down:
        hero.physics_enable = True
        hero.apply_impulse(impulse)
        time_down, pace = 3.0, 0.0
        change_pace(0, 0)  # otherwise he would run for one frame after getting up
        del path[:]


def stay_down(seconds):
    global time_down
    import world
    time_down = max(time_down - seconds, 0)
    if hero.physics_enable:
        place(hero.get_bone_matrix("hip", world.SPACE_TYPE_WORLD).translation)
        if time_down < GETTING_UP:
            time_down, hero.physics_enable = GETTING_UP, False
            hero.play_animation("get up", 500, world.TRANSIT_TYPE_CROSS)
    elif time_down:
        # Lift him while his feet would be in the ground. The ankles are 0.07 meters above the soles.
        ankles = [hero.get_bone_matrix(foot, world.SPACE_TYPE_LOCAL).translation.y for foot in FEET]
        hero.position = valley.on_ground(hero.position) + UP * max(0.07 - min(ankles), 0)
    else:
        hero.get_animator().ActivateAnimationTree()  # play_animation has switched it off
