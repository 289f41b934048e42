from math3d import vector

from init import look, on_ground, run, take, wait


def blend():
    """A walk, a run, and the page's blend of both, at the same phase."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(1.4)
    sun.direction = vector(-0.7, -0.8, 0.8)
    look((-1.3, 1.1, -0.6), (-1.5, 0.8, 4.6), 39)
    for words, cycle in ("walk", 1), ("half and half", 1), ("run", 0.64):
        hero.play_animation("run" if words == "run" else "walk")
        if words == "half and half":
            run("hero.play_anim_group")
        yield wait(cycle * 1.3)
        yield take("characters-blend.jpg", 264, 300, words)


def hand():
    """The flowers in a hand, and at a socket."""
    run("flowers = ")
    hero.play_animation("stand")
    hero.rotate_y(1.25)
    look((-4.1, 2.3, 1.5), (-1.58, 1.04, 4.6), 38)
    yield wait(1)
    yield take("characters-hand.jpg", 398, 300, 'hero.bind_bone("right hand", flowers)')
    hero.unbind_bone(flowers)
    hero.bind("lantern", flowers)
    yield take("characters-hand.jpg", 398, 300, 'hero.bind("lantern", flowers)')


PICTURES = blend, hand
