# A level takes two seconds to load, and a cutscene follows. Everything that starts with the cutscene must start at its
# beginning. Everything that was already playing must wait during the load.
import time

import audio
import game3d
import playing

LOAD = 2.0
LENGTH = 1.0  # seconds; the length of everything that is played


def init(argument):
    game3d.load_plugin("world.dll")
    game3d.load_plugin("zidaruz.dll")


def start():
    playing.play(scenario())


def scenario():
    import world
    from zidaruz import cc
    audio.load_events("test.fev")
    scene = world.scene()
    world.set_active_scene(scene)
    camera = scene.create_camera(True)
    ui = cc.Scene.create()
    cc.Director.getInstance().runWithScene(ui)
    flight = world.track("round.trk")
    scene.create_track("round.trk")
    played = {}  # how long each had been playing when it ended

    def clock(name, loaded=0):
        begin = time.time()

        def stop(*arguments):
            played[name] = time.time() - begin - loaded
        return stop

    def act(stop):
        ui.runAction(cc.Sequence.create([cc.DelayTime.create(LENGTH), cc.CallFunc.create(stop)]))

    def get_track_time():
        """Returns the position on the track in milliseconds."""
        return min(range(0, 10000, 20), key=lambda at: (flight.get_position(at) - camera.world_position).length)

    def load():
        time.sleep(LOAD)
        act(clock("action"))
        scene.attach_to_track(camera, "round.trk")
        stop = clock("timer")

        def measure():
            stop()
            played["track"] = get_track_time() / 1000.0
        game3d.delay_exec(LENGTH * 1000, measure)
        world.sfx("second.sfx", scene=scene).register_event(clock("effect"), None, False)
        audio.play_event("test/ui/tone", 1, None, clock("sound"))

    def load_in_ui():
        ui.runAction(cc.CallFunc.create(load))

    for place, begin in (("the logic", load), ("a timer", lambda: game3d.delay_exec(0, load)), ("the UI", load_in_ui)):
        played.clear()
        act(clock("fade", LOAD))
        yield
        yield
        begin()
        yield playing.until(lambda: len(played) == 6)
        early = dict((name, seconds) for name, seconds in played.items() if seconds < LENGTH - 0.1)
        print "loaded in %s, too early: %s" % (place, early)
        if played["track"] > LENGTH + 0.1:
            print "the track is ahead: %s" % played["track"]
        camera.detach_from_track()
