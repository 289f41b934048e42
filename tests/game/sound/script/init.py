import struct

import audio
import game3d
import hearing
import math3d
import playing
from playing import show

RIGHT, AHEAD, UP = math3d.vector(1, 0, 0), math3d.vector(0, 0, 1), math3d.vector(0, 1, 0)
kept = []


def until_audible(recording):
    """Yield this to wait for a sound. On a busy machine, effects and streams take a while to start."""
    return playing.until(lambda: max(recording.levels()) > 0.02)


def until_silent():
    recording = hearing.Recording()
    yield recording.wait(0.05)
    while any(recording.levels()):
        recording = hearing.Recording()
        yield recording.wait(0.05)


def print_levels(what, seconds=0.15):
    yield hearing.wait_for_mixer()
    recording = hearing.Recording()
    yield recording.wait(seconds)
    print "%s: %.2f %.2f" % ((what,) + recording.levels())


def sounds():
    show("audio.init_succeed(), audio.is_mute(), audio.SOUND_TYPE_3D_LOOPED, getattr(audio, 'REVERB_AUDITORIUM ')")
    show("audio.play_sound('none.wav')")
    recording = hearing.Recording()
    show("audio.play_sound('beep.ogg', audio.SOUND_TYPE_2D_LOOPED)")
    yield recording.wait(0.3)
    print "a beep: %.1f %.1f" % recording.levels()
    yield print_levels("and no second")

    empty = audio.sound("none.wav")
    empty.volume = 0.5
    show("empty, empty.volume, empty.frequency, empty.priority, empty.is_playing, empty.play(), empty.set_pos(1)")
    raw = struct.pack("<2h", 16384, 0) * 480000
    show("empty.init_from_raw(raw, 10 ** 9, 48000, 2), empty.init_from_raw(raw, -1, 48000, 2)")
    empty.volume = 0.5
    empty.play()
    show("empty.is_playing, empty.frequency, empty.priority")
    yield print_levels("raw samples")
    empty.play()
    audio.set_group_volume_by_type(audio.CHANNEL_GROUP_SCENE, 0.5)
    audio.set_mute(0)
    yield print_levels("in the scene group")
    audio.set_group_volume_by_type(audio.CHANNEL_GROUP_SCENE, 1)
    show("audio.get_group_volume_by_type(4)")
    del empty

    placed = audio.sound("beep.ogg", audio.SOUND_TYPE_3D_LOOPED)
    show("placed.set_pos((1, 0, 0))")
    show("audio.set_3d_listener(RIGHT, AHEAD, None)")
    placed.set_pos(RIGHT)
    placed.play()
    yield print_levels("on the right")
    audio.set_3d_listener(math3d.vector(0, 0, 0), -AHEAD, UP)
    yield print_levels("turned round")
    audio.set_mute(True)
    yield print_levels("muted")
    audio.set_mute(False)


def events():
    audio.load_events("none.fev")
    audio.load_events("test.fev")
    show("audio.get_event_count(), audio.get_event_name(1), audio.is_event_exist('test/ui/hum'), audio.unload_events('test.fev')")
    none = audio.event("none/ui/beep")
    show("none, none.start(), none.volume, none.get_project_name()")

    audio.record_sound_path(True)
    hum = audio.event("test/ui/hum")
    hum.set_3d_setting(RIGHT, math3d.vector(0, 0, 0))
    show("hum.start(), hum.is_playing(), hum.volume, hum.get_length_seconds(), hum.get_project_name()")
    show("hum.set_3d_setting(RIGHT, 0)")
    show("hum.set_parameter('level', 0.5), audio.print_playing_events(1)")
    hum.set_parameter("levle", 0.5)
    audio.event("test/ui/beep").set_parameter("level", 0.5)  # only the event `hum` has this parameter
    audio.set_music_parameter("tenison", 0.5)
    yield print_levels("half a hum")
    audio.set_pause(True)
    yield print_levels("paused")
    audio.set_pause(False)
    show("hum.key_off('level')")
    while hum.is_playing():
        yield

    ended = playing.Wait()
    show("audio.play_event('test/ui/beep', 1, 2)")
    show("audio.play_event('test/ui/beep', 1, None, 3)")
    show("audio.play_event('none/ui/beep', 1, None, ended), audio.play_event('test/ui/beep', 0.5, RIGHT, ended)")
    yield ended
    show("ended.calls, audio.get_sound_path_played(), audio.get_sound_path_played()")
    kept.append(hum)


def music():
    audio.set_music_volume(0.5)
    show("audio.play_cue('drone'), audio.get_music_volume(), audio.get_music_parameter('tension')")
    yield until_audible(hearing.Recording())
    yield print_levels("a drone")
    audio.stop_cue("drone")
    show("audio.set_global_reverb('cellar'), audio.set_global_reverb(23), audio.set_global_reverb(None)")
    show("audio.set_global_reverb(1.5)")

    audio.load_events("sounds/yard.fev")
    yield until_silent()
    audio.play_cue("yard")
    recording = hearing.Recording()
    yield playing.until(lambda: min(recording.levels()) > 0.01, "the yard's music is heard")
    # The client ends while all of these are playing.
    kept[0].start()
    audio.play_event("yard/air/bee", 1, RIGHT, lambda: kept)


def effects():
    import world
    scene = world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    audio.set_3d_listener(math3d.vector(0, 0, 0), AHEAD, UP)
    for path, place in ("file.sfx", RIGHT), ("event.sfx", RIGHT * -1):
        recording, fx = hearing.Recording(), world.sfx(path, scene=scene)
        fx.position = place
        while fx.get_sub_state(0) != world.FX_STATE_ACTIVE:
            yield
        yield hearing.wait_for_mixer()
        yield until_audible(recording)
        yield hearing.Recording().wait(0.15)
        print path, "is heard:", [level > 0.05 for level in recording.levels()]
        fx.destroy()
        yield until_silent()
    yield print_levels("after the effects")
    scene.destroy()


def levels():
    """Both scenes use the same music."""
    import world
    scenes = []
    for _ in range(2):
        scenes.append(world.scene("level.scn"))
        scenes[-1].create_camera(True)
        world.set_active_scene(scenes[-1])
        yield until_audible(hearing.Recording())
    scenes.pop(0).destroy()
    yield print_levels("in the next level")
    scenes.pop().destroy()
    yield until_silent()


def scenario():
    yield effects()
    yield levels()
    yield sounds()
    yield events()
    yield music()


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    playing.play(scenario())
