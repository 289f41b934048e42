"""10,000 models, each with a new position in every frame."""
from math3d import vector

import stage

init = stage.load


def start():
    scene = stage.make_scene()
    crates = [(stage.place("crate.gim", scene, x, y, 2), x, y) for x, y in stage.grid(100, 100)]

    def step(frame):
        shift = float(frame % 2)
        for crate, x, y in crates:
            crate.position = vector(x + shift, y, 2.0)

    stage.play(step)
