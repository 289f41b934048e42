# A script paints on a texture that a model and a sprite share. The model may be far away and uses the smaller mip
# levels, which must be updated too. The sprite does not use them.
import game3d
import playing
import render
from math3d import vector

WIDTH, HEIGHT = 96, 64
SIDE, STEP = 256, 8  # size of the texture, and distance between its dots
BLACK, GREEN, WHITE = 0x000000, 0x00ff00, 0xffffff  # the same in any channel order


def init(argument):
    for name in "world", "zidaruz":
        game3d.load_plugin(name + ".dll")


def start():
    global cc, world
    import world
    from zidaruz import cc
    cc.Director.getInstance().runWithScene(cc.Scene.create())
    playing.play(scenario())


def paint(picture, dot, ground):
    pixels = picture.get_data()
    middle = STEP / 2 - 1, STEP / 2
    for y in range(SIDE):
        for x in range(SIDE):
            is_dot = x % STEP in middle and y % STEP in middle
            pixels[y * SIDE + x] = 0xff000000 | (dot if is_dot else ground)
    picture.flush_data(pixels)
    picture.generate_mipmap()


def name(color):
    names = {BLACK: "black", GREEN: "green", WHITE: "white"}
    near = [names[pure] for pure in names
            if all(abs((color >> shift & 255) - (pure >> shift & 255)) < 40 for shift in (0, 8, 16))]
    return near[0] if near else "%06x" % color


def print_colors(moment):
    yield
    seen = yield playing.look()
    model = set(name(seen.at(x, y)) for x in range(50, 78) for y in range(18, 46))
    sprite = set(name(seen.at(x, y)) for x in range(4, 28) for y in range(36, 60))
    print "%s: the model is %s, the sprite %s" % (moment, " ".join(sorted(model)), " ".join(sorted(sprite)))


def show(picture):
    """Draws the texture at 1/8 of its size, so that the center of each pixel is the center of a dot."""
    sprite = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(picture))
    sprite.setScale(1.0 / STEP)
    sprite.setPosition(SIDE / STEP / 2, SIDE / STEP / 2)
    cc.Director.getInstance().getRunningScene().addChild(sprite)


def scenario():
    picture = render.texture("yard/crate.png")
    show(picture)
    paint(picture, WHITE, BLACK)

    scene = world.scene()
    scene.ambient_color = 0xffffffff
    scene.create_camera(True).set_ortho(3, 2, 0.1, 100)
    loaded = playing.Wait()
    world.create_model_async("yard/crate.gim", loaded)  # the loader creates the smaller levels
    crate = (yield loaded)[0]
    scene.add_object(crate)
    crate.position = vector(0.5, 0, 10)
    crate.scale = vector(0.5, 0.5, 0.5)
    world.set_active_scene(scene)
    yield print_colors("painted before")
    paint(picture, BLACK, GREEN)
    yield print_colors("painted behind")

    for width in WIDTH + 1, WIDTH:
        restored = render.on_device_restored = playing.Wait()
        game3d.set_window_size(width, HEIGHT, 32, game3d.WINDOW_TYPE_NORMAL)
        yield restored
    yield print_colors("on a device that was lost")
