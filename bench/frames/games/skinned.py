"""100 characters that play the same animation, each at a different time."""
import stage

CLIP = 1000.0  # milliseconds

init = stage.load


def start():
    scene = stage.make_scene()
    for index, (x, y) in enumerate(stage.grid(10, 10)):
        worm = stage.place("worm.gim", scene, x, y - 24, 0)
        worm.play_animation("wriggle")
        worm.anim_time = CLIP * index / 100
    stage.play()
