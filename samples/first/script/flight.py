# The camera flies round the origin, along a track file.
ROUND = "flight/round.trk"

scene = None
is_flying = False


def take_off(stage, camera):
    global scene, is_flying
    scene, is_flying = stage, True
    scene.create_track(ROUND)
    scene.attach_to_track(camera, ROUND)


def hover_or_fly():
    global is_flying
    is_flying = not is_flying
    if is_flying:
        scene.play_track(ROUND)
    else:
        scene.pause_track(ROUND)
