import math
from struct import pack

from math3d import vector

from init import find, look, on_ground, run, take, wait, write


def ribbons():
    """The page's beam and its trail, in the evening."""
    scene.ambient_color = 0xff404860
    sun.direction, sun.diffuse = vector(-0.5, -0.8, 0.8), (130, 135, 170)
    write("streak.spr", find("camp/glow.png 32 0"))
    hero.position = on_ground(-1.2, 0, 4.6)
    hero.rotate_y(1.3)
    world.sfx("camp/fire.sfx", scene=scene).position = on_ground(-2.9, 0, 5.8)
    run("ray = ")
    ray.position = on_ground(-2.9, 0.5, 5.8)
    look((-0.9, 1.8, -0.6), (-1.9, 0.9, 4.6), 40)
    yield wait(2)
    yield take("effect-kinds-ribbons.jpg", 398, 300, "Leading")
    ray.destroy()
    hero.rotate_y(1.6)
    look((-0.9, 1.8, -0.6), (-1.3, 1.05, 4.6), 40)
    trail = world.sfx("trail.sfx", scene=scene)
    light = world.sfx("hero/lantern.sfx", scene=scene)
    for step in range(18):
        turn = step * 0.15 - 1.3
        light.position = trail.position = hero.position + vector(0.85 * math.sin(turn), 0.95 + 0.85 * math.cos(turn), -0.5)
        yield wait(0.034)
    yield take("effect-kinds-ribbons.jpg", 398, 300, "PolyTube")


def make_gull():
    """Writes a model with a flat body and wings."""
    corners = [(0, 0, 0.3), (0, 0, -0.3), (-0.06, 0, 0.05), (0.06, 0, 0.05), (0, 0.01, 0.12), (0, 0.01, -0.08)]
    for side in -1, 1:
        corners += (0.35 * side, 0.15, 0.17), (0.33 * side, 0.15, 0.02), (0.9 * side, 0.06, -0.1)
    triangles = 0, 3, 2, 1, 2, 3, 4, 5, 6, 5, 7, 6, 6, 7, 8, 4, 9, 5, 5, 9, 10, 9, 11, 10
    drawn = pack("<2I2BH2I72fH24H24f", *(12, 8, 1, 0, 1, 12, 8) + sum(corners, ()) + (0, 1, 0) * 12 + (0,) + triangles + (0,) * 24)
    write("bird.mesh", "RGIM" + pack("<IH2BI", 0x50002, 0, 0, 0, 16 + len(drawn)) + drawn + pack("<H2IH2I", 1, 16, 0, 1, 4, 0))
    write("bird.gim", '<Kivo><SubMesh><Sub Name="body" MtlIdx="0"/></SubMesh></Kivo>')
    write("bird.mtg", """<Kivo><MaterialGroup Version="0,0,1,3" MaterialCount="1"><Material_0 Type="0"><Material Version="0,0,1,3">
        <Technique Type="Effect" TechName="common/shader/model.fx::TShader"/><RenderStates CullBack="False"/>
    </Material></Material_0></MaterialGroup></Kivo>""")


def flock():
    """The page's flock, with more gulls in a smaller space."""
    make_gull()
    settings = """ModelCount="25" ModelSizeRandom="0.4" SpeedMin="4" SpeedMax="6" TurningSpeed="220" UpdownAngle="12" Alignment="0.01"
        SeparationSpaceFactor="0.5" """
    write("flock.sfx", find("flock.sfx").replace('ModelCount="14"', settings).replace("15,4,15", "6,3,5"))
    for model in scene.get_models():
        model.visible = not model.filename.startswith("cinema")
    gulls = world.sfx("flock.sfx", scene=scene)
    gulls.position = on_ground(3.5, 3, 8)
    look((-3, 4, -4), (2.6, 2.3, 8), 42)
    yield wait(4)
    yield take("effect-kinds-flock.jpg", 640, 320)
    gulls.destroy()


PICTURES = flock, ribbons
