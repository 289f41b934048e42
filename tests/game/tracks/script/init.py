import game3d
import playing
from math3d import vector

kept = []  # these still exist when the game ends


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.set_scene_delta_time(2400.0)


def start():
    playing.play(scenario())


def frames(count):
    for _ in range(count):
        yield


def scenario():
    import world
    scene = world.scene()
    world.set_active_scene(scene)
    camera = scene.create_camera(True)
    lamp = world.light(world.LIGHT_TYPE_POINT, None)
    lamp.set_parent(camera)
    scene.create_track("round.trk")
    scene.attach_to_track(camera, "round.trk")
    yield
    start = camera.world_position
    print "the camera starts at %.1f, %.1f, %.1f" % (start.x, start.y, start.z)

    yield
    print "it has flown a tenth of the round in one frame: %s" % (
        (camera.world_position - world.track("round.trk").get_position(2400)).length < 1e-3)
    game3d.set_scene_delta_time(0)

    yield frames(20)
    ahead = camera.world_to_camera(vector(0, 0.6, 0))
    print "it flies on: %s, with its lamp: %s, and looks at the crates: %s" % (
        camera.world_position.x > 0.1, (lamp.world_position - camera.world_position).length < 1e-4,
        abs(ahead.x) + abs(ahead.y) < 0.01 < ahead.z)

    scene.pause_track("round.trk")
    yield
    place = camera.world_position
    yield frames(3)
    print "it hovers: %s" % ((camera.world_position - place).length == 0)

    scene.play_track("round.trk")
    camera.detach_from_track()
    camera.position = vector(1, 2, 3)
    yield frames(2)
    place = camera.world_position
    print "it has landed at %.1f, %.1f, %.1f" % (place.x, place.y, place.z)

    flight = world.track("round.trk")
    flight.add_key(30000)
    flight.save("res/longer.trk")
    kept.extend([flight, world.track("longer.trk"), scene])
    print "the saved flight takes %d ms" % kept[1].duration
    scene.attach_to_track(lamp, "round.trk", 1000)
