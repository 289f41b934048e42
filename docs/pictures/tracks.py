import math

from math3d import vector

from init import look, run, take, wait


def draw(track):
    """Draws a dot for each 0.2 seconds of a track."""
    right, up = camera.rotation_matrix.right, camera.rotation_matrix.up
    circle = [(right * math.cos(turn * math.pi / 8) + up * math.sin(turn * math.pi / 8)) * 0.07 for turn in range(17)]
    places = [track.get_position(min(time, track.duration - 0.01)) for time in range(0, int(track.duration) + 200, 200)]
    shape = world.primitives(scene)
    shape.create_poly3([(place, place + b, place + a, 0xffffffff) for place in places for a, b in zip(circle, circle[1:])])
    return shape


def gentle():
    """A crate on both tracks of the page."""
    run("def track")
    run('way = world.track("gate.trk")')
    run("def gently")
    sun.direction = vector(-0.7, -0.8, 0.8)
    scene.vegetation_enable = False
    look((4.4, 7, -8.3), (-0.4, 0.85, -6.4), 57)
    box = world.model("camp/crate.gim", scene)
    box.scale = vector(0.25, 0.25, 0.25)
    for name in "gate.trk", "gentle.trk":
        track = world.track(name)
        shape = draw(track)
        box.position = track.get_position(700)
        yield wait(0.1)
        yield take("tracks.jpg", 398, 300, name)
        shape.destroy()


PICTURES = gentle,
