import sys

from math3d import vector

from init import find, label, look, on_ground, run, take, wait

sys.path.append("../../../tests/game/documented/script")
from exporting import export


def model():
    """The page's banner in half a pass of its animation, with the names of its bones."""
    sun.direction = vector(-0.7, -0.8, 0.8)
    for words in "def at_height", "triangles = 0", 'write("banner.gis"', 'write("banner.ags"', 'write("banner.tga"', "banner = ":
        run(words)
    banner.position = on_ground(-1.3, 0, 4.6)
    look((-1.3, 1.6, -0.8), (-1.3, 1.05, 4.6), 47)
    bones = label("Tip", 381, 292), label("Root", 377, 172)
    for words, seconds in ("0 ms", 1), ("250 ms", 0.25), ("500 ms", 0.25):
        yield wait(seconds)
        yield take("your-models.jpg", 264, 280, words)
    for bone in bones:
        bone.removeFromParent()


NEGATE_Z = (("(-x, y, z) for x", "(x, y, -z) for x"), ("(-1, 1, 1)", "(1, 1, -1)"), ("(1, -1, -1, 1)", "(-1, -1, 1, 1)"),
            ("(x[0], -x[1], -x[2], 0), (-y[0], y[1], y[2], 0), (-z[0], z[1], z[2], 0)",
             "(x[0], x[1], -x[2], 0), (y[0], y[1], -y[2], 0), (-z[0], -z[1], z[2], 0)"),
            ("(-origin[0], origin[1], origin[2], 1)", "(origin[0], origin[1], -origin[2], 1)"))
MISTAKES = (  # changes of the script that converts glTF, and the size at which the result fits into the image
    ((), 1),
    (NEGATE_Z, 1),
    (NEGATE_Z + (("(-1, -1, 1, 1)", "(1, 1, 1, 1)"),), 1),
    ((("first + a, first + c, first + b", "first + a, first + b, first + c"),), 1),
    ((("(-origin[0], origin[1], origin[2], 1)", "(origin[0], -origin[1], -origin[2], 1)"),), 0.4),
)


def mistakes():
    """The hero, exported as glTF and converted with typical mistakes."""
    export("hero.glb")
    hero.visible = banner.visible = False
    for number, (changes, size) in enumerate(MISTAKES, 1):
        script = find("import bisect")
        for right, wrong in changes:
            assert right in script, right
            script = script.replace(right, wrong)
        sys.argv = ["gltf.py", "hero.glb", "res/mistake%d" % number]
        exec script in {}
        runner = world.model("mistake%d.gim" % number, scene)
        runner.position, runner.scale = on_ground(-1.3, 0, 4.6), vector(size, size, size)
        runner.rotate_y(-2.2)
        runner.play_animation("run", 0, world.TRANSIT_TYPE_CROSS, 200)
        look((-1.3, 1.3, -0.8), (-1.3, 0.85, 4.6), 47)
        yield take("your-models-mistakes.jpg", 156, 230, str(number))
        runner.destroy()


PICTURES = model, mistakes
