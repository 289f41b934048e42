# The game ends while everything is running. Most things exist twice: one is running, and one was only just requested.
import glob
import os

import game3d
import playing
import render
from math3d import vector
from playing import Wait, show
from watching import programs, until

kept = []  # these still exist when the game ends


def init(argument):
    for name in "world", "collision", "world2d", "kvmedia", "kvruvolive", "qel", "voice":
        game3d.load_plugin(name + ".dll")


def start():
    global media, network, ruvolive, voice, world, world2d
    import media, network, ruvolive, voice, world, world2d
    playing.play(scenario())


def scenario():
    game3d.single_run(os.getcwd())
    yield connect()
    voice.start_recording("res/said.amr", "amr", 5, 8000)
    yield until(lambda: os.path.getsize("res/said.amr") > 100)

    film, stream = play_video(), play_stream()
    canvas = world2d.canvas()
    kept.append(canvas)
    for name, player in ("film", film), ("stream", stream):
        yield until(player.fetch_data_provider)
        canvas.add_object(world2d.image2d(render.texture(name, data_provider=player.fetch_data_provider())))
    media.transcode_video({"input_path": "endless.mov", "output_path": "never.mp4"})
    yield until(lambda: len(programs()) == 2)
    yield playing.look()

    scenes = stream_scenes()
    yield until(lambda: scenes[0].get_progress() == 1)  # only the active scene loads completely
    stream_scenes()
    yield
    scenes = stream_scenes()
    play_video(), play_stream()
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


def play_video():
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
    """One scene loads its terrain around the viewer, and the other one its chunks."""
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
    """Returns the paths of all open files of the client. Its threads may close some of them meanwhile."""
    for link in glob.glob("/proc/self/fd/*"):
        try:
            yield os.readlink(link)
        except OSError:
            pass


def list_named_objects():
    """Lists the client's shared memory files: open ones, and those named with the id of the client or its programs."""
    held = [path for path in open_files() if path.startswith("/dev/shm/")]
    show("[name in ' '.join(held) for name in 'KivoLogInstanceCounter', '.lock']")
    with open("owned.txt", "w") as owned:
        # Any use of PulseAudio creates the last one.
        for pattern in held + ["/dev/shm/kivo.*%08X*" % id for id in [os.getpid()] + programs()] + ["settings/pulse"]:
            owned.write(pattern + "\n")
