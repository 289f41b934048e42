# Draws a scene from two cameras in one frame: side by side, on a monitor and in a part of the window. Each view must
# show the same as when it is drawn alone.
import game3d
import playing
import render
from math3d import vector, vector2
from playing import look

UP = vector(0, 1, 0)
WIDTH, HEIGHT = 96, 64
HALF = WIDTH / 2
LEFT, RIGHT, ALL = (0, 0, HALF, HEIGHT, 0, 1), (HALF, 0, HALF, HEIGHT, 0, 1), (0, 0, WIDTH, HEIGHT, 0, 1)
# On these devices, render textures start with the bottom row.
IS_BOTTOM_FIRST = game3d.get_render_device() != game3d.DEVICE_D3D9


def init(argument):
    for name in "world", "world2d", "zidaruz":
        game3d.load_plugin(name + ".dll")


def start():
    global cc, world, world2d
    import cc
    import world
    import world2d
    cc.Director.getInstance().runWithScene(cc.Scene.create())
    playing.play(scenario())


def scenario():
    yield backgrounds()
    yield depths()
    yield labels()
    yield changes()
    yield lights()
    yield in_its_own_picture()
    yield glass()
    yield furnish()
    yield compare("forward")
    render.enable_defered_lighting(True)
    yield compare("deferred")
    render.enable_defered_lighting(False)
    for stage in "glow", "dof":
        for channel in 0, 1:
            render.set_post_process_active(stage, True, channel)
    for command in range(4):
        blur = render.get_post_process_material("dof", command)
        if blur:
            blur.set_var("FocusDistance", 8.0)
    crate.show_ext_technique(render.EXT_TECH_GLOW, True)
    yield side_by_side("post-processed", 8)


def new_target():
    """Creates a texture with mip levels, because some objects that show it are small."""
    texture = render.texture.create_empty(WIDTH, HEIGHT, render.PIXEL_FMT_X8R8G8B8, True, 9)
    return texture, render.create_render_target(texture)


def studio(color):
    scene = world.scene()
    scene.background_color, scene.ambient_color = color, 0xffffffff
    scene.create_camera(True).set_ortho(3, 2, 0.1, 100)
    return scene


def add_square(scene, color, x=0, z=10):
    square = world.primitives(scene)
    square.create_poly4([tuple((x + dx, dy, z, color) for dx, dy in ((-0.5, 0.5), (0.5, 0.5), (0.5, -0.5), (-0.5, -0.5)))])
    return square


def print_pixels(moment, *places):
    seen = yield look()
    print moment + ":", " ".join("%06x" % seen.at(*place) for place in places)


def backgrounds():
    """Draws scenes with a background into parts of the window."""
    red, blue = studio(0xffff0000), studio(0xff0000ff)
    part = render.create_back_buffer_viewport(60, 40, 20, 20)
    inner, outer = (70, 50), (10, 10)
    for name, draw in (("a part alone", lambda: red.render(0, (60, 40, 20, 20, 0, 1))),
                       ("over another", lambda: (blue.render(), red.render(0, (60, 40, 20, 20, 0, 1), True))),
                       ("beside another", lambda: (blue.render(0, LEFT), red.render(0, RIGHT))),
                       ("a target of its own", lambda: (blue.render(), red.render(part)))):
        render.render = draw
        yield print_pixels(name, outer, inner)
    del render.render
    render.release_render_target(part)


def depths():
    near, far = studio(0xff000000), studio(0xff000000)
    squares = add_square(near, 0xffff0000, 0, 1), add_square(far, 0xff00ff00, 0, 90)
    render.render = lambda: (near.render(0, ALL[:4] + (0.5, 1)), far.render(0, ALL[:4] + (0, 0.5)))
    yield print_pixels("the nearer half of the depths", (48, 32))


def labels():
    """What is drawn over a scene must also cover its labels."""
    written, over = studio(0xff000000), studio(0xff0000ff)
    label = world.textobject("MMMM", "", written)
    label.position = vector(0, 0, 10)
    canvas, picture = world2d.canvas(), world2d.image2d(render.texture("yard/crate.png"))
    inset = lambda: over.render(0, (8, 8, WIDTH - 16, HEIGHT - 16, 0, 1), True)
    for cover, draw in ("nothing", lambda: None), ("a part of the window", inset), ("a canvas", lambda: None):
        render.render = lambda: (written.render(), draw())
        if cover == "a canvas":
            canvas.add_object(picture)
            picture.position = vector2(HALF, HEIGHT / 2)
        seen = []
        for label.visible in True, False:
            seen.append((yield look()))
        print "a label shows under %s:" % cover, seen[0] != seen[1]
    canvas.remove_object(picture)

    render.render, label.visible = written.render, True
    render.set_draw_post_pp_stage_with_scene_depth(True)
    sharp = yield look()
    render.set_render_rate(0.5)
    print "a label is as sharp over a coarse scene:", (yield look()) == sharp
    render.set_render_rate(1)
    render.set_draw_post_pp_stage_with_scene_depth(False)
    del render.render


def changes():
    """Changes that a script makes after drawing a view only affect the next view."""
    scene, shown = studio(0xff000000), studio(0xff000000)
    card = world.model("monitor/monitor.gim", scene)
    card.set_submesh_visible("bottom first", False)
    card.position = vector(-3, 0, 10)
    cards = [new_target() for color in range(2)]

    def draw():
        for color, (texture, target) in zip((0xff0000, 0x00ff00), cards):
            square = add_square(scene, 0xff000000 | color)
            scene.render(target)
            square.set_color(0xffffffff)
            square.destroy()
    render.render = draw
    world.set_active_scene(shown)
    for texture, target in cards:
        screen = add_monitor(shown, texture)
        yield print_pixels("a card", (48, 32))
        screen.destroy()

    gun = card
    gun.all_materials.set_texture("Tex0", "yard/crate.png")

    def hold():
        for x, part in (-1, LEFT), (1, RIGHT):
            gun.position = vector(x, 0, 10)
            scene.render(0, part, True)
    world.set_active_scene(None)
    render.render = hold
    seen = yield look()
    print "moved between two views:", [seen.at(x, 32) != 0 for x in (2, HALF - 4, HALF + 4, WIDTH - 4)]
    del render.render
    for texture, target in cards:
        render.release_render_target(target)


def lights():
    """When a model leaves a scene, it must not keep the scene's lights."""
    lit, dark = studio(0xff0000ff), studio(0xff0000ff)
    lit.ambient_color = dark.ambient_color = 0xff000000
    lit.create_light(world.LIGHT_TYPE_DIRECTION).direction = vector(0, 0, 1)
    crate = world.model("yard/crate.gim", lit)
    crate.position = vector(0, 0, 10)
    world.set_active_scene(lit)
    before = yield look()
    crate.remove_from_parent()
    world.set_active_scene(dark)
    render.post_world_render = crate.render
    after = yield look()
    print "a crate is lit in its scene and after it:", [seen.at(48, 32) != 0 for seen in before, after]
    del render.post_world_render


def in_its_own_picture():
    """A monitor shows the previous frame, which contains the monitor itself again."""
    scene = studio(0xff0000ff)
    texture, target = new_target()
    add_square(scene, 0xff00ff00, -0.9, 20)
    add_monitor(scene, texture).scale = vector(0.5, 0.5, 1)
    world.set_active_scene(scene)
    render.render = lambda: scene.render(target)
    for frame in range(40):
        yield
    seen = yield look()
    yield playing.save("own.png")
    middle = WIDTH / 2
    print "a monitor in its own picture:", " ".join(
        "%06x" % seen.at(int(middle - 0.9 * WIDTH / 3 / part), HEIGHT / 2) for part in (1, 2, 4, 8))
    del render.render


def glass():
    """A transparent object must have the same opacity through a render texture as when it is drawn directly."""
    pane = render.texture.create_empty(4, 4, render.PIXEL_FMT_A8R8G8B8)
    pixels = pane.get_data()
    for index in range(16):
        pixels[index] = 0x80ff0000
    pane.flush_data(pixels)
    room = studio(0xffffffff)
    world.set_active_scene(room)
    for name, mode, background in ("glass", 2, 0xff0000ff), ("glass", 2, 0), ("what is solid", 1, 0):
        scene = studio(background)
        add_monitor(scene, pane).all_materials.transparent_mode = mode
        texture = render.texture.create_empty(WIDTH, HEIGHT, render.PIXEL_FMT_A8R8G8B8, True)
        target = render.create_render_target(texture)
        render.render = lambda: scene.render(target)
        sprite = on_a_sprite(room, texture)
        if not background:
            sprite.setBlendFunc(cc.BlendFunc(cc.BLENDFACTOR_ONE, cc.BLENDFACTOR_ONE_MINUS_SRC_ALPHA))
        yield print_pixels("%s before %08x" % (name, background), (48, 32))
        sprite.removeFromParent()
        del render.render
        render.release_render_target(target)


def add_monitor(scene, texture):
    """Adds a monitor with this texture that fills the view of studio()."""
    monitor = world.model("monitor/monitor.gim", scene)
    half_a_pixel = 0 if IS_BOTTOM_FIRST else 1.5 / WIDTH  # Direct3D counts from the center of the first pixel
    monitor.position = vector(-half_a_pixel, half_a_pixel, 10)
    monitor.set_submesh_visible("top first" if IS_BOTTOM_FIRST else "bottom first", False)
    monitor.all_materials.set_texture("Tex0", texture)
    return monitor


def furnish():
    """Adds a pond with reflections, a crate with a shadow, a decal and a label."""
    global meadow, east, west, crate, things
    meadow = world.scene("meadow/meadow.scn")
    pond = meadow.get_model("pond").world_position
    meadow.mirror_reflect = world.MIRROR_REFLECT_ALL
    meadow.viewer_position = pond
    cameras = []
    for eye in pond * 0.4 + UP * 3, pond + vector(-8, 6, 5):
        camera = meadow.create_camera(True)
        camera.set_placement(eye, pond - eye, UP)
        camera.set_perspect(60, 1.5)
        cameras.append(camera)
    east, west = cameras
    world.set_active_scene(meadow)
    while meadow.get_progress() < 1:
        yield

    crate = world.model("yard/crate.gim", meadow)
    crate.position, crate.cast_shadow = pond + UP * 2, True
    meadow.get_light("sun").set_shadow_caster_info(0, 0)
    decal = meadow.create_decal(render.texture("yard/crate.png"))
    decal.position, decal.scale = pond + vector(3, 0, 0), vector(3, 4, 3)
    font = render.create_font("plate", "DejaVu Sans", 9, False)
    label = world.textobject("pond", "plate", meadow)
    label.position, label.color = pond + UP * 3, 0xffffff00
    things = decal, font, label


def show(*views):
    def draw():
        for camera, part in views:
            meadow.active_camera = camera
            meadow.render(0, part, True)
    render.render = draw


def compare(way):
    yield side_by_side(way)
    yield beside_a_texture(way)


def side_by_side(way, spread=0):
    """`spread`: a blur includes this many of the neighbor's pixels."""
    world.set_active_scene(None)
    pictures = []
    for views in [(east, LEFT)], [(west, RIGHT)], [(east, LEFT), (west, RIGHT)]:
        show(*views)
        pictures.append((yield look()))
    left, right, both = pictures
    yield playing.save(way.replace("-", "_") + ".png")
    print way, "side by side:", differ(both, left, 0, HALF - spread), differ(both, right, HALF + spread, WIDTH)
    assert differ(left, right, 0, HALF) > 500
    del render.render


def beside_a_texture(way):
    """The window shows the west camera, and the texture the east camera."""
    world.set_active_scene(meadow)
    wanted = []
    for meadow.active_camera in west, east:
        wanted.append((yield look()))
    texture, target = new_target()

    def draw():
        meadow.active_camera = east
        meadow.render(target)
        meadow.active_camera = west
    render.render = draw
    seen = yield look()
    print way, "beside a texture:", differ(seen, wanted[0])
    for show_texture in on_a_monitor, on_a_canvas, on_a_sprite:
        room = studio(0xff000000)
        world.set_active_scene(room)
        held = show_texture(room, texture)
        seen = yield look()
        yield playing.save(way.replace("-", "_") + "_" + show_texture.__name__ + ".png")
        print way, show_texture.__name__.replace("_", " ") + ":", differ(seen, wanted[1])
        if show_texture is on_a_sprite:
            held.removeFromParent()
        del held
    del render.render
    render.release_render_target(target)


def differ(picture, other, left=0, right=WIDTH):
    """Counts the pixels in these columns that differ by more than a driver's rounding errors."""
    def is_far(a, b):
        return any(abs((a >> shift & 255) - (b >> shift & 255)) > 3 for shift in (0, 8, 16))
    return sum(is_far(picture.at(x, y), other.at(x, y)) for y in range(HEIGHT) for x in range(left, right))


# --- Objects that show a render texture, upright on every device

def on_a_monitor(room, texture):
    return add_monitor(room, texture)


def on_a_canvas(room, texture):
    canvas, picture = world2d.canvas(), world2d.image2d(texture)
    if IS_BOTTOM_FIRST:
        picture.set_tex_uv(0, 1, 1, 0)
    canvas.add_object(picture)
    picture.position = vector2(HALF, HEIGHT / 2)
    return canvas


def on_a_sprite(room, texture):
    sprite = cc.Sprite.createWithTexture(cc.Texture2D.createWithITexture(texture))
    sprite.setFlippedY(IS_BOTTOM_FIRST)
    sprite.setPosition(cc.Vec2(HALF, HEIGHT / 2))
    cc.Director.getInstance().getRunningScene().addChild(sprite)
    return sprite
