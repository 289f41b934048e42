from math3d import vector

from init import label, look, on_ground, run, take, wait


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


PICTURES = model,
