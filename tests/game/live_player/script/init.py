# Plays recorded videos through the player library and its program. Checks pixels, sound and events.
import os
import shutil

import game3d
import hearing
import playing
import render
from math3d import vector2
from playing import Wait, show
from watching import programs, until, until_shown

PLACES = (1, 1), (14, 14), (24, 8)  # the top and the bottom of one image, and a point on another image
kept = []  # these still exist when the game ends


def init(argument):
    for name in "world2d", "kvruvolive", "kvruvolive":
        game3d.load_plugin(name + ".dll")


def start():
    global ruvolive
    import ruvolive
    os.putenv("SDL_DISKAUDIOFILE", "played.raw")  # for the player programs; the client writes to another file
    playing.play(scenario())


def scenario():
    for chapter in types, messages, watching, failures, ending:
        yield chapter()


def types():
    player, hollow = ruvolive.player("any"), ruvolive.player.__new__(ruvolive.player)
    player.error_callback = 7
    for line in ("player, player.duration, player.current_position, player.error_callback, player.fetch_data_provider()",
                 "player.pause(), player.stop(), player.login('s', 'v'), player.login('s', 'v', None), player.seek_to(1)",
                 "player.play('12x')", "player.play_vod(1)", "player.login('s')", "player.set_user_info('1', 'd')",
                 "player.set_extra_info()", "player.set_volume('1')", "player.set_vbr(None)", "player.seek_to('1')",
                 "hollow.stop()", "hollow.duration", "ruvolive.support_hardware_decoder()"):
        show(line)
    yield


def messages():
    show("ruvolive.control_msg('[]', 4), ruvolive.fetch_msg()")
    shutil.copy("../ruvomsgsdk/libRuvoMsgSdk.so", "libraries")
    for text in '["a", 1, "b"]', "", '{"a": "b"}', "[oops":
        show("ruvolive.control_msg(%r, 4), ruvolive.fetch_msg()" % text)
    yield


def watching():
    import world2d
    canvas, told = world2d.canvas(), []

    def start(path, x, heard):
        player = ruvolive.player()
        for name in heard:
            setattr(player, name + "_callback", lambda _, name=name: told.append(name))
        player.play_vod(path)
        player.pause()
        yield until(lambda: player.fetch_data_provider() and player.duration)
        image = world2d.image2d(render.texture(path, data_provider=player.fetch_data_provider()))
        canvas.add_object(image)
        image.width, image.height, image.position = 16, 16, vector2(x, 8)
        kept.append((player, image))

    yield start("clip.mov", 8, ["error", "video_ready", "seek_complete", "video_complete"])
    yield start("short.mp4", 24, ["error", "video_ready"])
    (player, _), (other, _) = kept
    yield until_shown(PLACES, "rbw")
    show("player.duration, player.fetch_data_provider().size, len(programs())")
    player.seek_to(1200)
    yield until_shown(PLACES, "gbw")
    yield until(lambda: player.current_position == 1200)
    player.set_volume(0.5)
    ear = hearing.Recording("played.raw")
    player.resume()
    yield until(lambda: told[-1] == "video_complete")
    print "heard: %.2f %.2f" % ear.levels()
    show("told, player.current_position")

    player.stop()
    player.play_vod("short.mp4")
    yield until(lambda: len(told) == 5)
    yield until_shown(PLACES, "www")
    show("told[4:], player.duration")
    del kept[:]
    player = other = None
    locals()  # `show` has left references to them
    yield until(lambda: not programs())


def failures():
    player = ruvolive.player()
    player.error_callback = failed = Wait()
    player.play_vod("none.mp4")
    yield failed
    yield until(lambda: not programs())
    player.video_ready_callback = lambda player: 1 / 0
    player.play_vod("clip.mov")
    yield until(player.fetch_data_provider)
    program, = programs()
    os.kill(program, 9)
    yield until(lambda: len(failed.calls) == 2)
    print "names left:", [name for name in os.listdir("/dev/shm") for id in program, os.getpid() if "%08X" % id in name]
    player.video_complete_callback = done = Wait()
    player.play_vod("short.mp4")
    yield done
    print "errors:", len(failed.calls)

    player.__init__()
    for deed in "held.pop()", "player.stop()", "player.__init__()":
        held, done = [ruvolive.player()], Wait()
        held[0].video_ready_callback = lambda player: (eval(deed, {"held": held, "player": player}), done())
        held[0].play_vod("clip.mov")
        yield done
    yield until(lambda: not programs())


def ending():
    kept.extend([ruvolive.player(), ruvolive.player()])
    kept[0].play_vod("clip.mov")
    yield until(kept[0].fetch_data_provider)
    kept[1].play_vod("clip.mov")
