# Checks the pixels that canvases draw.
import math

import game3d
import playing
import render
from flat import letter, paint, put, print_pixels, write
from math3d import vector, vector2

kept = []  # alive when the game ends


def init(argument):
    for name in "world", "world2d", "physics2d", "collision":
        game3d.load_plugin(name + ".dll")


def start():
    global world2d
    import world2d
    playing.play(scenario())


def scenario():
    for chapter in images, edges, colors, shapes, order, over_the_world, physics, clocks, scenes, ending:
        yield chapter()


def images():
    canvas = world2d.canvas()
    image = put(canvas, world2d.image2d(paint("six.tga", "rgb wy-")), 10, 5)
    yield print_pixels("an image")
    image.key_point = vector2(-1, -1)
    image.rotate(math.pi / 2)
    yield print_pixels("turned about its corner")
    image.rotate_to(0)
    image.set_tex_uv(1 / 3.0, 0, 1, 0.5)
    image.width, image.height, image.key_point = 2, 1, vector2(0, 0)
    yield print_pixels("a part")

    write("parts.txg", '<Kivo><TextureGroup><Textures><Texture Name="t" Filename="six.tga"/></Textures>'
                       '<Clips><Clip Name="low" TexName="t" Pos="0,1" Size="2,1"/></Clips></TextureGroup></Kivo>')
    image.texture = render.texture("parts.txg|low")
    image.set_tex_uv(1, 0, 0, 1)
    yield print_pixels("a mirrored clip")
    write("film.spr", "1 3 2\n2\n100\nsix.tga 0 0 2 1\nsix.tga 1 0 3 1\n")
    image.texture = film = render.texture("film.spr")
    film.playing, film.cur_frame = False, 1
    yield print_pixels("a frame of an animated texture")

    image.texture, image.width, image.height = paint("red.tga", "r"), 1, 1
    canvas.view_region_center, canvas.view_region_size = vector2(20, 10), vector2(24, 12)
    image.position = vector2(10, 5)
    yield print_pixels("panned and zoomed")
    world2d.clear()
    yield
    world2d.init()
    yield print_pixels("after clear and init")
    canvas.visible = False
    yield print_pixels("hidden")


# With smoothing, an edge must not show pixels from the opposite edge, unless the texture repeats in that direction.
def edges():
    canvas = world2d.canvas()
    put(canvas, world2d.image2d(paint("feet.tga", "-- rg")), 20, 10, width=12, height=8).set_tex_uv(0, 0, 2, 1)
    seen = yield playing.look()
    print "feet: %s, over them: %06x" % ("".join(letter(seen.at(x, 13)) for x in (15, 18, 21, 24)), seen.at(15, 6))
    put(canvas, world2d.rectangle(), 40, 12, scale=vector2(8, 12))
    put(canvas, world2d.image2d(paint("snow.tga", "--- -w- ---")), 40, 12, width=15, height=15, render_level=1)
    seen = yield playing.look()
    print "snow on snow has a rim:", any(seen.at(x, y) != 0xffffff for x in range(33, 47) for y in range(24))


def colors():
    canvas, white = world2d.canvas(), paint("white.tga", "ww w-")
    put(canvas, world2d.rectangle(), 5, 5, color=0xff0000ff, scale=vector2(2, 1), render_level=-1)
    image = put(canvas, world2d.image2d(white), 5, 5, color=0xffff0000)
    yield print_pixels("tinted")
    image.alpha_blend = False
    yield print_pixels("not blended")
    image.alpha_blend, image.color = True, 0x80ff0000
    seen = yield playing.look()
    print "half transparent:", [round((seen.at(4, 4) >> shift & 255) / 255.0, 1) for shift in 16, 8, 0]

    canvas.clear()
    image = put(canvas, world2d.image2d(paint("plain.tga", "w")), 24, 12, width=48, height=24, color=0xffffff00)
    for corner, color in enumerate((0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff)):
        image.set_vertex_color(corner, color)
    seen = yield playing.look()
    print "corners:", "".join(letter(sum(255 << shift for shift in (0, 8, 16) if seen.at(x, y) >> shift & 128))
                              for x, y in ((0, 0), (0, 23), (47, 23), (47, 0)))


def shapes():
    canvas = world2d.canvas()
    # Avoid the exact centers of pixels, where rounding decides whether a corner is drawn.
    lines = put(canvas, world2d.spacelines("outline", 0xffff0000), 10.6, 10.6)
    lines.init_rectangle(4, 2)
    yield print_pixels("an outline")
    lines.init_rectangle(2, 2)
    lines.color = 0xff00ff00
    yield print_pixels("written again")
    canvas.clear()

    put(canvas, world2d.spacelines(), 24.5, 12.5).init_grid(10, 10, 2, 1)
    put(canvas, world2d.spacelines("", 0xff0000ff), 24.5, 12.5).init_circle(3)
    seen = yield playing.look()
    print "a grid and a circle:", seen.box(), "".join(letter(seen.at(x, 12)) for x in range(13, 36))
    canvas.clear()

    image = put(canvas, world2d.image2d(paint("clear.tga", "-")), 10.5, 10.5, width=3, height=2)
    image.enable_bounding_draw(True)
    seen = yield playing.look()
    print "bounds:", seen.box(), "".join(letter(seen.at(x, 10)) for x in range(9, 13))


def order():
    gui, low, high = world2d.canvas(), world2d.canvas(), world2d.canvas()
    gui.is_gui = True
    dot = paint("dot.tga", "w")

    def bar(canvas, kind, length, color, level=0):
        if kind == "lines":
            lines = put(canvas, world2d.spacelines(), 0, 0.5, color=color, render_level=level)
            lines.init_circle(0, 1)
            lines.set_vertex(1, length + 0.25, 0)
        else:
            thing, side = (world2d.image2d(dot), 1.0) if kind == "image" else (world2d.rectangle(), 2.0)
            put(canvas, thing, 0, 0, color=color, render_level=level, scale=vector2(length / side, 1 / side))
            if kind != "image":
                thing.position = vector2(length / 2.0, 0.5)

    bar(gui, "lines", 1, 0xffffffff, 1)
    bar(gui, "rectangle", 2, 0xff00ffff)
    bar(high, "image", 3, 0xffff00ff)
    bar(low, "image", 4, 0xffffff00, 4)
    bar(low, "lines", 5, 0xff0000ff, 3)
    bar(low, "rectangle", 6, 0xff00ff00, 2)
    bar(low, "image", 7, 0xffff0000, 1)
    yield print_pixels("all kinds")


def over_the_world():
    import world
    scene = world.scene()
    scene.ambient_color = 0xffffffff
    camera = scene.create_camera(True)
    camera.z_range = 1, 100
    world.model("yard/crate.gim", scene).position = vector(0, 0, 2.2)  # nearer than half of the depth range
    world.set_active_scene(scene)

    canvas = world2d.canvas()
    put(canvas, world2d.image2d(paint("green.tga", "g")), 23, 12)
    material = render.material(render.technique(render.TECH_TYPE_EFFECT, "common/shader/simpletech.fx", "TShader"))
    material.transparent_mode = 1
    put(canvas, world2d.image2d(render.texture("green.tga")), 24, 12).set_mtl(material)
    seen = yield playing.look()
    print "over the world:", "".join(letter(seen.at(x, 12)) for x in range(22, 26))
    world.set_active_scene(None)


def physics():
    import physics2d
    scene, canvas = physics2d.scene(vector2(0, 100)), world2d.canvas()
    floor, crate = physics2d.object(physics2d.POLYGON, vector2(40, 1), 0), physics2d.object(physics2d.POLYGON, vector2(1, 1), 1)
    floor.body_type, floor.position, crate.position = physics2d.STATIC_BODY, vector2(0, 21), vector2(10, 10)
    for body in floor, crate:
        body.restitution = 0
        scene.add_object(body)
    for _ in range(120):
        scene.update(1.0 / 60)
    put(canvas, world2d.rectangle(), crate.position.x, crate.position.y).rotate_to(crate.rotation)
    yield print_pixels("where physics has put it")

    render.post_world_render = scene.draw
    seen = yield playing.look()
    del render.post_world_render
    rows = [y for y in range(15, 24) if seen.at(30, y)]
    print "the outline of the floor, on the canvas:", len(rows) == 2 and abs(rows[0] - 20) <= 1 and abs(rows[1] - 22) <= 1


def clocks():
    canvas = world2d.canvas()
    canvas.is_gui = True
    sprite = put(canvas, world2d.sprite2d(), 5, 5, loop=False, frequence=50)
    for name in "red.tga", "green.tga":
        sprite.insert_texture(9, render.texture(name))
    left = playing.Wait()
    sprite.register_keyframe_event(1, left, "the last frame", False)
    sprite.play()
    print "a sprite has left", (yield left)[1]

    fade, ended = world2d.sfxcolor(), playing.Wait()
    fade.load_from_str('<Color><Frame Color="255,0,0,0"/><Frame Time="1" Color="255,0,0,255"/>'
                       '<Frame Time="300" Color="255,0,0,255"/></Color>')
    fade.attach_obj(put(canvas, world2d.image2d(render.texture("plain.tga")), 6, 5))
    fade.register_event(ended, None, False)
    put(canvas, world2d.particle(), 8, 6, particle_per_sec=100, life_time_min=1e6, life_time_max=1e6,
        texture=paint("spark.tga", "wy c-"), start_color=0xffff00ff, end_color=0xffff00ff)
    yield ended
    yield print_pixels("a sprite, a fade and particles")


def scenes():
    import collision
    import world

    def stage(x, distance):
        """Adds a crate that covers a third of the window's width at any distance."""
        scene = world.scene()
        scene.ambient_color = 0xffffffff
        camera = scene.create_camera(True)
        camera.set_ortho(6, 3, 1, 1000)
        world.model("yard/crate.gim", scene).position = vector(x, 0, distance)
        return scene

    def bar(canvas, x, color, level):
        put(canvas, world2d.rectangle(), x, 12, scale=vector2(2, 5), color=color, render_level=level)

    def print_row(what):
        seen = yield playing.look()
        print "%s: %s" % (what, "".join(letter(seen.at(x, 12)) for x in range(1, 48, 2)))

    canvas, scene = world2d.canvas(), stage(0, 2.5)
    bar(canvas, 16, 0xffff0000, -1)
    shown = put(canvas, world2d.sceneobj2d(scene), 0, 0)
    bar(canvas, 32, 0xff00ff00, 1)
    yield print_row("a near scene between two pictures")
    canvas.is_gui = True
    yield print_row("in the GUI")
    for on, what in (True, "with post-processing"), (False, "and without"):
        render.set_post_process_active("color_grading", on)
        render.set_post_process_active("color_grading", on, 0)
        yield print_row(what)
    canvas.clear()

    # Without light the crates are black.
    canvas.is_gui, scene.ambient_color, scene.background_color = False, 0xff000000, 0xff0000ff
    world.set_active_scene(scene)
    far, other = stage(1, 900), world2d.canvas()
    put(canvas, world2d.sceneobj2d(far), 0, 0)
    yield print_row("a far scene over the near world")
    farther = stage(2, 990)
    farther.ambient_color = 0xff000000
    put(other, world2d.sceneobj2d(farther), 0, 0)
    yield print_row("and that of another canvas over both")
    far.destroy()
    yield print_row("one is destroyed")
    world.set_active_scene(None)

    camera = farther.active_camera
    farther.create_track("round.trk")
    farther.attach_to_track(camera, "round.trk")
    yield
    before = camera.world_position
    yield
    print "its scene lives:", camera.world_position != before
    heights = []
    for is_active, views, is_updated in ((True, 0, False), (False, 1, False), (True, 1, False), (False, 2, False),
                                         (False, 1, True)):
        room, ball = stage(0, 2.5), collision.col_object(collision.SPHERE, vector(1, 0, 0))
        ball.mass = 1
        room.scene_col.add_object(ball)
        world.set_active_scene(room if is_active else None)
        for view in range(views):
            put(other, world2d.sceneobj2d(room), 0, 0)
        for frame in range(10):
            if is_updated:
                room.update()
            yield
        heights.append(ball.position.y)
        room.destroy()
    print "bodies fall:", heights[0] < 0, "and as fast as in the world:", heights == heights[:1] * 5
    track = world2d.track()
    track.init_edit()
    canvas.add_object(shown)
    playing.show("track.attach_obj(shown)")
    playing.show("world2d.sceneobj2d(5)")
    kept.append(other)


class ClearsItsCanvas(object):
    def __del__(self):
        self.canvas.clear()
        try:
            self.make()
        except RuntimeError, error:
            print "at the end:", error


def ending():
    mourner = ClearsItsCanvas()
    mourner.canvas, mourner.make = world2d.canvas(), world2d.rectangle
    put(mourner.canvas, world2d.image2d(render.texture("six.tga")), 0, 0)
    kept.extend([mourner, world2d.rectangle()])
    yield
