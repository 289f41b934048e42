"""10,000 models, all in view."""
import stage

init = stage.load


def start():
    scene = stage.make_scene()
    for x, y in stage.grid(100, 100):
        stage.place("crate.gim", scene, x, y, 2)
    stage.play()
