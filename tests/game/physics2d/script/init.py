import math

import game3d
import playing
import render
from math3d import vector, vector2


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("physics2d.dll")


def start():
    playing.play(scenario())


def scenario():
    import physics2d
    import world

    def put(kind, size, x, y, body_type=physics2d.DYNAMIC_BODY):
        thing = physics2d.object(kind, size, 1)
        thing.position, thing.body_type = vector2(x, y), body_type
        thing.friction, thing.restitution = 0.6, 0
        yard.add_object(thing)
        return thing

    yard = physics2d.scene(vector2(0, -10))
    put(physics2d.POLYGON, vector2(7, 0.5), 0, -4.5, physics2d.STATIC_BODY)
    boxes = [put(physics2d.POLYGON, vector2(0.5, 0.5), -5 + 0.05 * i, -3 + 1.2 * i) for i in range(5)]
    hook = put(physics2d.SPHERE, 0.2, 2, 4, physics2d.STATIC_BODY)
    bob = put(physics2d.SPHERE, 0.7, 6, 4)
    rod = yard.create_distance_joint(hook, bob, False, None, None, 4)

    reach = []
    for step in range(240):
        yard.update(1.0 / 60)
        reach.append(bob.position.x)
    print "the stack is %.1f high and asleep: %s" % (boxes[-1].position.y + 4.5, all(box.sleeping for box in boxes))
    print "the pendulum swings to %.0f on a rod of %.1f" % (min(reach), math.hypot(bob.position.x - 2, bob.position.y - 4))

    # The callback for the end of a contact may delete the scene, and both objects with it.
    for part in lambda thing: setattr(thing, "active", False), lambda thing: thing.destroy_fixture(0):
        level = [physics2d.scene()]
        pair = [physics2d.object(physics2d.SPHERE, 1, 1) for side in range(2)]
        for thing in pair:
            level[0].add_object(thing)
        level[0].update(0.01)
        level[0].last_collided = lambda a, b: level.pop()
        part(pair[0])
        print "the level is over:", not level

    scene = world.scene()
    camera = scene.create_camera(True)
    camera.position = vector(0, 0, -14)
    world.set_active_scene(scene)
    render.post_world_render = yard.draw
    seen = yield playing.look()
    left, top, right, bottom = seen.box(seen.at(0, 0))
    print "the floor lies in the middle, below it:", abs(left + right - 320) <= 2 and top < 120 < bottom
    print "static, moving and sleeping bodies and the rod have", len(set(seen.pixels)) - 1, "colours"
    yield playing.save("yard.png")
    del render.post_world_render
