"""Shows compressed images beside what a reference decoder has made of the same data."""
import game3d
import playing

game3d.load_plugin("zidaruz.dll")
from zidaruz import cc

SIDE = 32
PICTURES = "dxt1", "dxt5", "etc2_rgb8a1", "etc2_rgba8", "pvrtc4"


def difference(one, other):
    return max(abs((one >> shift & 255) - (other >> shift & 255)) for shift in (0, 8, 16))


def scenario():
    scene = cc.Scene.create()
    cc.Director.getInstance().replaceScene(scene)
    for column, name in enumerate(PICTURES):
        for row, extension in enumerate((".png", ".ktx")):
            sprite = cc.Sprite.create(name + extension)
            sprite.setPosition(SIDE * (column + 0.5), SIDE * (row + 0.5))
            scene.addChild(sprite)
    yield
    seen = yield playing.look()
    for column, name in enumerate(PICTURES):
        places = [(x, y) for x in range(column * SIDE, (column + 1) * SIDE) for y in range(SIDE)]
        colors = len(set(seen.at(x, y) for x, y in places))
        worst = max(difference(seen.at(x, y), seen.at(x, y + SIDE)) for x, y in places)
        print name, "shows" if colors > 100 else "lacks", "its colours, and is", "alike" if worst <= 3 else worst


def init(argument):
    pass


def start():
    playing.play(scenario())
