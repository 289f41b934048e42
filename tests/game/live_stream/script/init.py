# Plays a live stream from the fake service. Checks pixels, sound, events, and what the service receives.
import os

import game3d
import hearing
import playing
import render
from math3d import vector2
from playing import Wait, show
from watching import ON_MODEL, ON_SPRITE, show_texture, until, until_shown

PLACES = ((1, 1), (14, 14)) + ON_MODEL + ON_SPRITE  # the first two are on an image in the corner


def init(argument):
    for name in "world", "world2d", "zidaruz", "kvruvolive":
        game3d.load_plugin(name + ".dll")


def start():
    os.putenv("SDL_DISKAUDIOFILE", "played.raw")  # for the player program; the client writes to another file
    os.putenv("no_proxy", "127.0.0.1")
    playing.play(scenario())


def until_reported(service, *texts):
    def is_reported():
        service.write("\n")
        reports = open("told.txt").read() if os.path.exists("told.txt") else ""
        return all(text in reports for text in texts)
    return until(is_reported)


def scenario():
    import ruvolive
    import world2d
    service = os.popen("../liveservice", "w", 0)
    yield until(lambda: os.path.exists("ruvolive_bin/ruvoplayer.xml"))

    player, rates = ruvolive.player(), []
    player.get_vbr_list_callback = lambda player, current, names: rates.append((current, names))
    player.error_callback = failed = Wait()
    player.play("33")
    player.set_volume(0.5)
    yield until(player.fetch_data_provider)
    texture = render.texture("live", data_provider=player.fetch_data_provider())
    show_texture(texture)
    canvas, image = world2d.canvas(), world2d.image2d(texture)
    canvas.add_object(image)
    image.width, image.height, image.position = 16, 16, vector2(8, 8)
    yield until_shown(PLACES, "rbrbrb")
    show("len(rates), rates[-1]")
    recording = hearing.Recording("played.raw")
    yield recording.wait(0.1)
    yield until(lambda: recording.levels()[0] > 0.2)
    print "heard: %.1f %.1f" % tuple(level * 2 for level in recording.levels())

    player.set_vbr("high")
    yield until_shown(PLACES, "gwgwgw")
    show("rates[-1], player.fetch_data_provider().size, failed.calls")
    yield until_reported(service, "http [TRACE] (PLAYER_STARTUP) sid=S1 ", "http [TRACE] (PLAYER_LOADERROR)",
                     "cdn=good stream=high vrn=S1@localhost", 'link {"cmd":791', 'link {"cmd":790')

    player.stop()
    player.play("34")
    yield failed
    print "refused, with the session id", open("settings/Ostrel/Ruvo/RuvoPlayer/SID").read()
