import playing
import render

from init import look, on_ground, run, take, wait


def cinema():
    """The page's screen in place of the sample's, with the first image of the video."""
    place = scene.get_model("screen").position
    scene.get_model("screen").destroy()
    run("player.looping")
    screen.position = place
    player.pause()
    player.seek_complete_callback = playing.Wait()
    player.seek_to(0)
    hero.position = on_ground(1.95, 0, 7)
    hero.rotate_y(0.5)
    look((1.6, 1.7, 1.2), (5.4, 2.05, 17), 41)
    yield player.seek_complete_callback
    yield wait(1)
    yield take("video.jpg", 640, 360)


PICTURES = cinema,
