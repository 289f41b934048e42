"""For games that wait until something is on the screen, mainly videos."""
import os

import playing
from math3d import vector
from playing import until

# Pixels near the top and the bottom of the model and the sprite that `show_texture` shows, in a window of 48 x 24.
ON_MODEL, ON_SPRITE = ((24, 6), (24, 18)), ((40, 13), (40, 18))


def programs():
    """Returns the ids of the client's child processes, except the Direct3D shader compiler, which keeps running."""
    def parent(id):
        try:
            name, facts = open("/proc/%s/stat" % id).read().split("(", 1)[1].rsplit(")", 1)
            return 0 if name == "D3DCompiler" else int(facts.split()[1])
        except (IOError, IndexError):
            return 0
    return [int(id) for id in os.listdir("/proc") if id.isdigit() and parent(id) == os.getpid()]


def letter(color):
    """Returns the initial of a pure color, or '?' for any other. Tolerates small errors from compression."""
    levels = "".join("0" if level < 12 else "1" if level > 243 else "?" for level in
                     [color >> shift & 0xff for shift in 16, 8, 0])
    return {"100": "r", "010": "g", "001": "b", "111": "w", "000": "."}.get(levels, "?")


def until_shown(places, letters):
    """Yield this to wait until the screen has these colors at these positions."""
    last = None
    while last != letters:
        seen = yield playing.look()
        now = "".join(letter(seen.at(x, y)) for x, y in places)
        if now != last:
            print "to be seen:", now
        last = now


def show_texture(texture):
    """Shows the texture on a model in a scene, and on a sprite of the UI in front of it. Needs the sample's cinema."""
    import world
    from zidaruz import cc
    scene = world.scene()
    scene.create_camera(True).z_range = 1, 100
    screen = world.model("cinema/screen.gim", scene)
    screen.position = vector(0, 0, 2)
    screen.all_materials.set_texture("Tex0", texture)
    world.set_active_scene(scene)  # this keeps a reference to the scene

    sprite, stage = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(texture)), cc.Scene.create()
    sprite.setScale(0.5)
    sprite.setPosition(40, 8)
    stage.addChild(sprite)
    cc.Director.getInstance().replaceScene(stage)
