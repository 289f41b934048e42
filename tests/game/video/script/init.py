# Scripts play videos. Checks pixels, sound and events.
import os
import thread
import weakref

import game3d
import hearing
import playing
import render
from math3d import vector2
from playing import Wait, show
from watching import ON_MODEL, ON_SPRITE, show_texture, until, until_shown

IMAGE = (1, 1), (30, 14)  # the top and the bottom of an image in the corner
kept = []  # these still exist when the game ends


def init(argument):
    for name in "world", "world2d", "zidaruz", "kvmedia", "kvmedia":
        game3d.load_plugin(name + ".dll")


def start():
    global media
    import media
    playing.play(scenario())


def scenario():
    for chapter in loading, types, textured, windowed, wrong_calls, tools, ending:
        yield chapter()


def loading():
    yield until(lambda: "libavcodec" in open("/proc/self/maps").read())
    print "The last run had films: FFmpeg has come without a player."


def types():
    player = media.video_player_textured("any", argument=1)
    hollow = media.video_player_windowed.__new__(media.video_player_windowed)
    player.error_callback = 7
    for line in ("player, player.video_size, player.duration, player.playing, player.looping, player.error_callback",
                 "player.fetch_data_provider()", "player.open('none.mp4'), player.open('res'), player.open('')",
                 "player.open(1)", "player.seek_to('10')", "player.set_volume(1)", "player.set_volume(1, 1)",
                 "media.video_player_base()", "hollow.start()", "hollow.scale_mode", "media.capture_video({})",
                 "media.transcode_video([])", "media.set_pick_video_callback(3)",
                 "media.video_player_base.__doc__.decode('gbk').split()[1]"):
        show(line)
    yield


def textured():
    import world2d
    player, told = media.video_player_textured(), []
    for name in "prepared", "video_size_changed", "seek_complete", "completion":
        setattr(player, name + "_callback", lambda _, a, b, name=name: told.append((name, a, b)))
    player.set_volume(0.5, 0)
    player.open("clip.mov")
    player.start()
    player.pause()
    yield until(lambda: len(told) == 2)
    provider = player.fetch_data_provider()
    # The position is the real time between `start` and `pause`, so it depends on the machine.
    show("provider.size, provider is player.fetch_data_provider(), player.duration, player.current_position < 500")

    texture, canvas = render.texture("film", data_provider=provider), world2d.canvas()
    image = world2d.image2d(texture)
    canvas.add_object(image)
    image.width, image.height, image.position = 32, 16, vector2(16, 8)
    yield until_shown(IMAGE, "rb")
    player.seek_to(1200)
    yield until_shown(IMAGE, "gb")
    show("player.playing, player.current_position")

    player.stop()
    ear = hearing.Recording()
    player.start()
    yield until(lambda: told[-1][0] == "completion")
    print "heard: %.2f %.2f" % ear.levels()
    show("told, player.playing, player.current_position")

    del canvas, image
    show_texture(texture)
    yield until_shown(ON_MODEL + ON_SPRITE, "gbgb")
    first_size = texture.size
    player.reset()
    player.open("short.mp4")
    player.start()
    yield until_shown(ON_MODEL + ON_SPRITE, "wwww")
    print "the texture is as large as its film:", first_size, texture.size
    del player
    locals()  # `show` has left references to them
    yield until_shown(ON_MODEL + ON_SPRITE, "wwww")
    print "without its player:", provider.size


def windowed():
    player = media.video_player_windowed()
    show("player.full_screen, player.video_player_size, player.scale_mode")
    player.video_player_size = 1, 2, 30, 10
    show("player.full_screen, player.video_player_size")
    for line in "player.video_player_size = 1, 2", "player.scale_mode = 'x'", "del player.video_player_size":
        show(line)
    player.video_player_size = -2 ** 31, 0, 2 ** 31 - 1, 2 ** 31 - 1
    player.completion_callback = done = Wait()
    player.show(True)
    player.open("short.mp4")
    player.prepare_and_start()
    print "unseen:", (yield done), player.video_size


def wrong_calls():
    class Player(media.video_player_textured):
        pass

    def raise_error(*arguments):
        raise ValueError("careless")

    for deed in "held.pop()", "player.reset()", "player.__init__()", "player.open('none')", "player.seek_to(2 ** 31 - 1)":
        held, done = [Player()], Wait()
        held[0].prepared_callback = raise_error
        held[0].video_size_changed_callback = lambda player, *size: (eval(deed, {"held": held, "player": player}), done())
        held[0].set_volume(float("nan"), 0)
        held[0].open("clip.mov")
        held[0].start()
        yield done
    gone = weakref.ref(held.pop())
    print "survived:", gone()


def tools():
    show("sorted(media.retrieve_video_info('clip.mov').items())[1:], media.retrieve_video_info('kivo.xml')")
    os.mkfifo("silent.mov")
    thread.start_new_thread(lambda: open("silent.mov", "w").close(), ())  # unblocks the program that reads it
    show("media.retrieve_video_info('silent.mov')")
    done = Wait()
    media.set_transcode_video_callback(done)
    show("media.transcode_video({'input_path': 3, 'output_path': 'out.mp4'})")
    show("media.transcode_video({'input_path': u'short.mp4', 'output_path': 'out/a.mp4', 'thumbnail_path': 'a.png',"
         " 'bit_rate': 5.0, 'start_time': 40, 'output_width': 8, 'keep_aspect': 'yes'})")
    result, = yield done
    print "transcoded:", sorted(item for item in result.items() if "path" not in item[0])
    done = Wait()
    media.set_pick_video_callback(done)
    is_asked, picked = media.pick_video(), (yield done)
    print "picked:", is_asked, picked


def ending():
    for kind in media.video_player_textured, media.video_player_windowed:
        player = kind()
        player.looping = True
        player.video_size_changed_callback = done = Wait()
        player.open("clip.mov")
        player.start()
        kept.append(player)
        yield done
    media.transcode_video({"input_path": "clip.mov", "output_path": "late.mp4"})
