# Scripts create primitives, decals, labels and panels, check their pixels, and use them wrongly.
import game3d
import playing
import render
from math3d import vector
from playing import show

RED, GREEN, BLUE = 0xffff0000, 0xff00ff00, 0xff0000ff


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world, scene, plain
    import world
    scene = world.scene()
    scene.background_color = 0xff000000
    scene.create_camera(True).fov = 90  # at a depth of 4, a unit is 8 pixels
    world.set_active_scene(scene)
    plain = render.texture("panel/parts.png")  # white around (68, 68)
    playing.play(scenario())


def scenario():
    for chapter in shapes, pixels, vertices, wrong_arguments, decals, labels, destroying_arguments:
        yield chapter()


def square(z, *rest):
    return tuple((x, y, z) + rest for x, y in ((-1, 1), (1, 1), (1, -1), (-1, -1)))


def shapes():
    shape = world.primitives(scene)
    shape.set_color(RED)
    for shape.transformed, corners in (False, square(4)), (True, ((56, 24, 0), (72, 24, 0), (72, 40, 0), (56, 40, 0))):
        a, b, c, d = corners
        for name, items in (("poly4", [corners]), ("poly3", [(a, b, c), (a, c, d)]), ("triangle_fan", [a, b, c, d]),
                            ("triangle_strip", [a, b, d, c]), ("line", [(a, b), (c, d)]), ("line_strip", [a, b, c, d]),
                            ("point", [a, b, c])):
            getattr(shape, "create_" + name)(items)
            seen = yield playing.look()
            assert abs(seen.count(0xff0000) - dict(line=32, line_strip=48, point=3).get(name, 256)) <= 2, name
    print "All forms draw."
    shape.destroy()


def pixels():
    """A texture that is drawn at its original size must be as sharp as its file, on each device."""
    chess = render.texture.create_empty(23, 23, render.PIXEL_FMT_A8R8G8B8)
    data = chess.get_data()
    for index in range(23 * 23):
        data[index] = (RED, BLUE)[index % 2]
    chess.flush_data(data)
    shape = world.primitives(scene)
    shape.transformed = True
    shape.create_poly4([((40, 20, 0, 0, 0), (63, 20, 0, 1, 0), (63, 43, 0, 1, 1), (40, 43, 0, 0, 1))])
    shape.set_texture(0, chess)
    for again in False, True:
        if again:
            shape.set_vert(0, 40, 20, 0, 0, 0)
        seen = yield playing.look()
        wrong = [(x, y) for y in range(23) for x in range(23) if seen.at(40 + x, 20 + y) != (RED, BLUE)[(x + y) % 2] & 0xffffff]
        assert not wrong and seen.box() == (40, 20, 63, 43), (len(wrong), seen.box())
    shape.destroy()

    panel = world.simuiobject(chess, scene)
    panel.space_type, panel.screen_pos = world.SIMUI_SPACE_SCREEN, (40, 20)
    panel.add_image_ui(0, 0, 23, 23, 0, 0)  # its outer pixels are blended with their neighbors
    seen = yield playing.look()
    assert seen.at(51, 31) == RED & 0xffffff, "%06x" % seen.at(51, 31)
    panel.destroy()

    render.create_font("blank", "DejaVu Sans", 12, False)
    label = world.textobject(" ", "blank", scene)
    label.position = vector(0, 0, 4)
    label.set_bgn_texture(chess)
    label.bgn_scale = 46.0 / label.width, 46.0 / label.height  # twice the size of the texture
    seen = yield playing.look()
    assert seen.box() == (41, 9, 87, 55), seen.box()
    row = [seen.at(x, 32) for x in range(41, 87)]
    assert row == row[::-1], row
    label.destroy()


def vertices():
    shape, wall = world.primitives(scene), world.primitives(scene)
    shape.set_color(BLUE)
    own, bare = square(4, GREEN), tuple(vector(*corner) for corner in square(4))
    for item, color in (own + (RED,), GREEN), (square(4) + (RED,), RED), (bare, BLUE), (zip(bare, [RED] * 4), RED):
        shape.create_poly4([tuple(item)])
        for side in 1, -1:  # a mirrored one must still face the camera, like the marks of a mirrored character
            shape.scale = vector(side, 1, 1)
            seen = yield playing.look()
            assert seen.count(color & 0xffffff) == 256, (item, side)
    shape.scale = vector(1, 1, 1)
    shape.set_vert(0, -3, 1, 4, RED)
    shape.set_vert(3, -3, -1, 4, RED, 0, 0)
    shape.set_vert(4, 0, 0, 0)
    shape.set_vert(2 ** 31, 0, 0, 0)
    shape.position = vector(1, 0, 0)
    seen = yield playing.look()
    show("seen.box(), seen.count(0xff0000)")

    wall.create_poly4([square(2, GREEN)])
    shape.top_most = True
    seen = yield playing.look()
    show("shape.top_most, seen.count(0xff0000)")
    wall.destroy()

    # The first vertex has texture coordinates, so all must have them.
    shape.set_texture(0, plain)
    shape.create_poly4([square(4, GREEN, 68 / 1024.0, 68 / 256.0)[:1] + square(4, GREEN)[1:]])
    seen = yield playing.look()
    assert seen.count(0x00ff00) == 256
    shape.set_technique(render.technique(render.TECH_TYPE_EFFECT, "common/shader/nulltech.fx", "TShader"))
    shape.create_poly4([square(4, RED)])
    seen = yield playing.look()
    print "The script's technique stays:", seen.box() is None
    shape.destroy()


def wrong_arguments():
    shape = world.primitives(scene)
    good = square(4, RED)
    shape.create_poly4([good])
    for items in "3", "[good, 3]", "[good, good[:3]]", "[good[:3] + (3,)]", "[good[:3] + ((1, 2),)]", "[square('a')]", "[]":
        show("shape.create_poly4(%s)" % items)
    seen = yield playing.look()
    show("seen.count(0xff0000)")
    for line in ("world.primitives(None)", "shape.set_vert(0, 1, 2)", "shape.transformed = 1", "shape.set_texture(0, 1)",
                 "shape.set_technique(plain)", "shape.destroy()", "shape.render()", "shape.top_most"):
        show(line)


def decals():
    decal = scene.create_decal(render.texture("panel/parts.png"))
    decal.scale, decal.alpha, decal.debug_draw = vector(4, 2, 6), 128, 1
    for line in ("world.decal()", "scene.create_decal(3)", "repr(decal), decal.z_range, decal.alpha, decal.debug_draw",
                 "decal.alpha = 1L", "decal.z_range = 1, 2, 3", "decal.blend_mode = 2", "scene.enable_decal = 0",
                 "decal.set_placement(vector(0, 0, 0), vector(0, 0, 0.00005), vector(0, 1, 0))",
                 "world.enable_pixel_decal(False)", "decal.destroy()", "decal.alpha", "repr(decal)"):
        show(line)

    robot = world.model("robot/robot.gim", scene)
    show("robot.shadow_round, robot.add_shadow_round(True, (1, 2, 3))")
    shadow = robot.add_shadow_round(True, (7, 9))
    show("shadow is robot.shadow_round, shadow.scale.x")
    robot.play_animation(0)
    robot.enable_debugdraw(True, 31)
    yield
    yield playing.look()
    reach = robot.bones_bounding_box
    print "The shadow follows the bones:", abs(shadow.scale.x - reach.x - reach.z) < 1e-4
    robot.destroy()
    show("shadow.valid")


def labels():
    font = render.create_font("plate", "DejaVu Sans", 12, False)
    text = world.textobject("HI", "plate", scene)
    text.position, text.alpha, text.color = vector(0, 0, 4), 300, 0x80ff0000
    for line in ("text.color, text.alpha, text.scale, text.width > 10", "text.scale = 1, 2, 3",
                 "text.set_bgn_texture(3)", "world.textobject('a', 'plate', None)",
                 "world.textobject('a', 'plaet', scene).destroy()", "world.simuiobject(3)"):
        show(line)
    text.alpha = 255
    # For unicode strings the encoding has no effect.
    told = [world.textobject(word, "plate", scene, encoding)
            for word, encoding in ((u"J\xf6rg", game3d.ENCODING_GBK), ("J\xc3\xb6rg", game3d.ENCODING_UTF8))]
    print "Jorg with its dots is as wide:", told[0].width == told[1].width
    for label in told:
        label.destroy()

    panel = world.simuiobject(render.texture_group("panel/parts.txg"), scene)
    for line in ("panel.screen_pos", "panel.space_type = 2", "panel.add_image_ui(1, 2)",
                 "panel.add_image_ui(60, 60, 8, 4, 2, 3), panel.add_image_ui('crate', 100, 0)",
                 "panel.set_ui_color(1, (255, 0, 0))", "panel.set_ui_color(1, 'red')",
                 "panel.get_ui_size(2), panel.get_ui_size(9), panel.set_ui_alpha(9, 1), panel.remove_ui(2)"):
        show(line)
    panel.space_type, panel.screen_pos = world.SIMUI_SPACE_SCREEN, (10, 10)
    panel.set_ui_color(1, (255, 0, 0, 255))
    panel.set_ui_color(panel.add_text_ui(u"H\xcf", "plate", 80, 0), GREEN)
    seen = yield playing.look()
    show("seen.count(0x0000ff), seen.at(12, 13), seen.count(0xff0000) > 10, seen.count(0x00ff00) > 10")
    render.release_font(font)
    yield playing.look()
    panel.destroy()
    show("panel.depth")


class DestroyingNumber(object):
    """A number whose conversion destroys an object."""

    def __init__(self, victim):
        self.victim = victim

    def __float__(self):
        return float(self.__int__())

    def __int__(self):
        if self.victim.valid:
            self.victim.destroy()
        return 1


def destroying_arguments():
    def shape():
        made = world.primitives(scene)
        made.create_poly4([square(4)])
        return made

    def panel():
        made = world.simuiobject(plain, scene)
        made.space_type = world.SIMUI_SPACE_SCREEN
        made.add_image_ui(0, 0, 9, 9, 0, 0)
        return made

    nan = float("nan")
    for make in shape, panel, lambda: scene.create_decal(plain), lambda: world.textobject("a", "", scene):
        for name in vars(type(make())):
            for index in range(6):
                thing = make()
                value = (None, -1, nan, [(vector(nan, 1e38, 0),) * 4], DestroyingNumber(thing),
                         (DestroyingNumber(thing),) * 2)[index]
                attempts = [lambda: setattr(thing, name, value)]
                attempts += [lambda n=n: getattr(thing, name)(1, *[value] * n) for n in range(7)]
                for attempt in attempts + [lambda: getattr(thing, name)(value)]:
                    try:
                        if not name.startswith("__") and name != "render":
                            attempt()
                    except (TypeError, ValueError, RuntimeError, OverflowError, AttributeError):
                        pass
        yield playing.look()
