"""5,000 sprites that use four textures in turn. Every tenth sprite moves, over or under its neighbor."""
import game3d

import stage


def init(argument):
    stage.load(argument)  # the UI needs the world module to be loaded first
    game3d.load_plugin("zidaruz.dll")


def start():
    from zidaruz import cc
    scene = cc.Scene.create()
    sprites = []
    for index, (x, y) in enumerate(stage.grid(100, 50)):
        sprite = cc.Sprite.create("%d.tga" % (index % 4))
        x, y = x + stage.WIDTH / 2, y + stage.HEIGHT / 2
        sprite.setPosition(x, y)
        scene.addChild(sprite)
        sprites.append((sprite, x, y))
    cc.Director.getInstance().runWithScene(scene)
    moving = sprites[::10]

    def step(frame):
        shift = 3.0 * (frame % 2)
        for sprite, x, y in moving:
            sprite.setPosition(x + shift, y)

    stage.play(step)
