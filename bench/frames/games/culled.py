"""50,000 models, of which 1,000 are in view."""
import os

import stage

init = stage.load


def cpu_seconds():
    return sum(os.times()[:2])  # time.clock would return the elapsed time


def start():
    began = cpu_seconds()
    scene = stage.make_scene()
    for x, y in stage.grid(40, 25, beyond=(105, 87, 105, 88)):
        stage.place("crate.gim", scene, x, y, 2)
    with open("building.txt", "w") as seconds:
        seconds.write(str(cpu_seconds() - began))
    stage.play()
