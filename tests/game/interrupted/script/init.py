# A game that ends in the midst of everything. Of most things one is under way, and another has only just been asked for.
import glob
import os

import game3d
import playing
import render
from math3d import vector
from playing import Wait, show
from watching import programs, until

kept = []  # alive when the game ends


def init(argument):
    for name in "world", "collision", "world2d", "kvmedia", "kvruvolive", "qel", "voice":
        game3d.load_plugin(name + ".dll")


def start():
    global media, network, ruvolive, voice, world, world2d
    import media, network, ruvolive, voice, world, world2d
    playing.play(story())


def story():
    game3d.single_run(os.getcwd())
    yield connect()
    voice.start_recording("res/said.amr", "amr", 5, 8000)
    yield until(lambda: os.path.getsize("res/said.amr") > 100)

    film, stream = play_film(), play_stream()
    canvas = world2d.canvas()
    kept.append(canvas)
    for name, player in ("film", film), ("stream", stream):
        yield until(player.fetch_data_provider)
        canvas.add_object(world2d.image2d(render.texture(name, data_provider=player.fetch_data_provider())))
    media.transcode_video({"input_path": "endless.mov", "output_path": "never.mp4"})
    yield until(lambda: len(programs()) == 2)
    yield playing.look()

    scenes = stream_scenes()
    yield until(lambda: scenes[0].get_progress() == 1)  # only the active one gets to the end
    stream_scenes()
    yield
    scenes = stream_scenes()
    play_film(), play_stream()
    kept.extend(world.create_res_object("yard/crate.gim", world.RES_TYPE_UNKNOWN, game3d.ASYNC_LOW) for _ in range(99))
    list_named_objects()
    show("film.playing, voice.is_recording(), len(programs()) >= 2")
    show("[scene.get_progress() < 1 for scene in scenes]")


def connect():
    def on_disconnect(*arguments):
        print "The server is lost."

    greeted = Wait()
    network.init_message_parser("parser", "calls")
    network.regist_one_make("parser", 1, "challenge", (("signed", "bytes"),), lambda signed: greeted(), 0)
    network.new_net("game", 5000000, 4096)
    network.set_protocol_parser("game", "parser")
    network.set_disconnect_func("game", on_disconnect)
    network.connect("game", *open("address").read().split())
    return greeted


def play_film():
    player = media.video_player_textured()
    player.open("clip.mov")
    player.start()
    kept.append(player)
    return player


def play_stream():
    player = ruvolive.player()
    player.play_vod("clip.mov")
    kept.append(player)
    return player


def stream_scenes():
    """One whose terrain comes in round the viewer, and one whose chunks do."""
    meadow, land = world.scene("meadow/meadow.scn"), world.scene()
    meadow.viewer_position = vector(0, 0, 0)
    meadow.create_camera(True)
    world.set_active_scene(meadow)
    land.load("land.scn", None, True)
    land.view_range = 5
    land.add_viewer(vector(-1600, 0, -1600))
    kept.extend([meadow, land])
    return meadow, land


def open_files():
    """The paths of the files that the client holds open, but for those that its threads close meanwhile."""
    for link in glob.glob("/proc/self/fd/*"):
        try:
            yield os.readlink(link)
        except OSError:
            pass


def list_named_objects():
    """Those that the client holds open, and any with its id, or the id of one of its programs, in their names."""
    held = [path for path in open_files() if path.startswith("/dev/shm/")]
    show("[name in ' '.join(held) for name in 'KivoLogInstanceCounter', '.lock']")
    with open("owned.txt", "w") as owned:
        # The last one comes when anything asks for PulseAudio.
        for pattern in held + ["/dev/shm/kivo.*%08X*" % id for id in [os.getpid()] + programs()] + ["settings/pulse"]:
            owned.write(pattern + "\n")
