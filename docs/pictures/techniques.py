import subprocess

import render
from math3d import vector

from init import find, look, on_ground, run, take, wait, write


def kinds():
    """Each technique. The last one needs a crate in front of the hero."""
    hero.position = on_ground(-1.6, 0, 4.6)
    hero.rotate_y(2.9)
    look((-1.2, 1.7, -0.6), (-1.6, 0.72, 4.6), 50)
    for stage in "smooth_outline", "glow", "halo":
        for channel in 0, 1:
            render.set_post_process_active(stage, True, channel)
    for name in "OUTLINE", "SMOOTH_OUTLINE", "GLOW", "HALO", "EMPHASIZE", "XRAY":
        kind = getattr(render, "EXT_TECH_" + name)
        hero.show_ext_technique(kind, True)
        if name == "XRAY":
            crate = world.model("camp/crate.gim", scene)
            crate.position, crate.scale = on_ground(-1.55, 0.3, 3.6), vector(0.3, 0.3, 0.3)
        yield wait(0.5)
        yield take("techniques.jpg", 130, 240, name if len(name) < 12 else "SMOOTH_...")
        hero.show_ext_technique(kind, False)
    crate.destroy()


def reflection():
    """The shiny floor of the page."""
    write("../shaders/shiny.ps", find("// shiny.ps"))
    write("shader/shiny.kfx", find("// shiny.kfx"))
    subprocess.check_call(["../../../tools/make-shaders", "shaders", "res/shader"])
    run("shiny_floor = ")
    shiny_floor.position = on_ground(-1.6, 0.3, 4.6)
    hero.position = shiny_floor.position + vector(0, 0.01, 0.6)
    look((-0.9, 2.2, -1.2), (-1.6, 0.75, 4.6), 50)
    yield wait(0.5)
    yield take("techniques-reflection.jpg", 398, 300)


PICTURES = kinds, reflection
