# Draws canvases, small views, other scenes, lines and the UI over a world, in all pairs. The world must not change.
import itertools

import game3d
import playing
import profiling
import render
from math3d import vector, vector2
from playing import look

WIDTH, HEIGHT = 240, 160
SIZE = 24  # pixels; the size of each cover
STAGES = "glow", "halo", "smooth_outline", "bloom", "gaussian_blur"


def init(argument):
    for name in "world", "world2d", "physics2d", "zidaruz":
        game3d.load_plugin(name + ".dll")


def start():
    global cc, physics2d, world, world2d, zidaruz
    import cc
    import physics2d
    import world
    import world2d
    import zidaruz
    cc.Director.getInstance().runWithScene(cc.Scene.create())
    playing.play(scenario())


def scenario():
    build()
    yield over_the_world("without stages")
    yield among_the_crates("without stages")
    yield before_the_world("without stages")
    switch(STAGES, True)
    for command in range(7):
        bright = render.get_post_process_material("bloom", command)
        if bright:
            bright.set_var("Threshold", 1.0)  # only draw what is rendered for the bloom
    yield over_the_world("with stages")
    yield among_the_crates("with stages")
    yield before_the_world("with stages")
    render.set_draw_post_pp_stage_with_scene_depth(True)
    yield among_the_crates("with stages that restore the depth")
    render.set_draw_post_pp_stage_with_scene_depth(False)
    yield once_a_frame("over the world")
    yield without_a_world()
    yield scenes_among_canvases()
    yield outlined_over_the_ui()


def switch(stages, on):
    for stage in stages:
        for channel in 0, 1:
            render.set_post_process_active(stage, on, channel)


def studio(*crates):
    """Creates a scene in which a unit is 8 pixels. The view goes from (-15, 10) at the top left to (15, -10)."""
    scene = world.scene()
    scene.ambient_color = 0xffffffff
    camera = scene.create_camera(True)
    camera.set_ortho(30, 20, 1, 100)
    camera.position = vector(0, 0, -50)
    for x, y, size in crates:
        crate = world.model("yard/crate.gim", scene)
        crate.position, crate.scale = vector(x, y, 0), vector(size, size, size)
    return scene


def build():
    """Creates a row of crates. Each shows something that is drawn after the post-process stages, or by them."""
    global city, things
    city = studio(*[(x, 0, 2.4) for x in (-12, -7, -2, 3, 8)])
    city.background_color = 0xff204060
    world.set_active_scene(city)
    crates = sorted(city.get_models(), key=lambda crate: crate.position.x)
    for crate, kind in zip(crates, (render.EXT_TECH_GLOW, render.EXT_TECH_HALO, render.EXT_TECH_SMOOTH_OUTLINE, 12)):
        crate.show_ext_technique(kind, True)
        if kind != 12:
            crate.set_ext_technique_var(kind, "Color", (1.0, 0.6, 0.2, 1.0))
    crates[-1].enable_postprocess = False
    label = world.textobject("MMMM", "", city)
    label.position, label.color = vector(12, 0, -10), 0xffffff00
    things = crates, label


# --- Covers. Each draws into its own cell, and returns a function that removes it

def cell(index):
    """Returns the center of a cell, which is above or below the crates."""
    return 24 + 48 * (index % 5), 20 if index < 5 else HEIGHT - 20


def to_world(x, y):
    return x / 8.0 - 15, 10 - y / 8.0


def picture(x, y, is_gui=False):
    canvas, image = world2d.canvas(), world2d.image2d(render.texture("yard/crate.png"))
    canvas.is_gui = is_gui
    canvas.add_object(image)
    image.position, image.width, image.height = vector2(x, y), SIZE, SIZE
    return lambda: canvas.clear()


def gui_picture(x, y):
    return picture(x, y, True)


def scene_in_a_canvas(x, y):
    canvas = world2d.canvas()
    canvas.add_object(world2d.sceneobj2d(studio(to_world(x, y) + (2,))))
    return lambda: canvas.clear()


def inset(x, y):
    scene = studio((0, 0, 5))
    scene.background_color = 0xff800000
    return hook(lambda: scene.render(0, (x - SIZE / 2, y - SIZE / 2, SIZE, SIZE, 0, 1), True))


def portrait(x, y):
    """Its scene has no background color."""
    scene = studio((0, 0, 5))
    return hook(lambda: scene.render(0, (x - SIZE / 2, y - SIZE / 2, SIZE, SIZE, 0, 1), True))


def other_scene(x, y):
    scene = studio(to_world(x, y) + (2,))
    return hook(scene.render)


def scene_with_own_depths(x, y):
    scene = studio(to_world(x, y) + (2,))
    return hook(lambda: scene.render(0, (0, 0, WIDTH, HEIGHT, 0, 1), True))


def sprite(x, y):
    shown = cc.Sprite.create("yard/crate.png")
    shown.setPosition(cc.Vec2(x, HEIGHT - y))
    shown.setScale(SIZE / shown.getContentSize().width)
    cc.Director.getInstance().getRunningScene().addChild(shown)
    return shown.removeFromParent


def outline(x, y):
    """Drawn in the view of the world, and so a part of it."""
    scene, body = physics2d.scene(vector2(0, 0)), physics2d.object(physics2d.POLYGON, vector2(0.5, 0.5), 1)
    body.position = vector2(*to_world(x, y))
    scene.add_object(body)
    return hook(scene.draw)


COVERS = (picture, gui_picture, scene_in_a_canvas, inset, portrait, other_scene, scene_with_own_depths, sprite,
          outline)
hooks = []


def hook(draw):
    hooks.append(draw)
    return lambda: hooks.remove(draw)


def draw_hooks():
    for draw in hooks:
        draw()


def differ(picture, other):
    """Returns the pixels that differ by more than a driver's rounding errors."""
    def is_far(a, b):
        return any(abs((a >> shift & 255) - (b >> shift & 255)) > 3 for shift in (0, 8, 16))
    return set(divmod(index, WIDTH)[::-1] for index, (a, b) in enumerate(zip(picture.pixels, other.pixels))
               if is_far(a, b))


def is_in(place, index):
    return all(abs(at - middle) <= SIZE / 2 + 4 for at, middle in zip(place, cell(index)))


def over_the_world(when):
    render.post_world_render = draw_hooks
    plain = yield look()
    yield playing.save("plain %s.png" % when)
    for pair in itertools.combinations(range(len(COVERS)), 2):
        ends = [COVERS[index](*cell(index)) for index in pair]
        seen = yield look()
        changed = differ(seen, plain)
        names = " and ".join(COVERS[index].__name__ for index in pair)
        for index in pair:
            if not any(is_in(place, index) for place in changed):
                print "[ERROR] %s: %s is not to be seen beside %s" % (when, COVERS[index].__name__, names)
        astray = [place for place in changed if not any(is_in(place, index) for index in pair)]
        if astray:
            print "[ERROR] %s, %s: %d pixels of the world have changed, as at %s" % (when, names, len(astray), min(astray))
            yield playing.save("%s %s.png" % (names, when))
        for end in ends:
            end()
    print "The world is left alone", when
    ends = [cover(*cell(index)) for index, cover in enumerate(COVERS)]
    yield
    yield playing.save("all %s.png" % when)
    for end in ends:
        end()
    del render.post_world_render


def among_the_crates(when):
    """A scene without its own depth buffer is drawn among the objects of the world, so they can hide it."""
    scene = studio((-2, 0, 1))
    crate, = scene.get_models()
    plain = yield look()
    render.post_world_render = scene.render
    changes = []
    for depth in 10, -10:
        crate.position = vector(-2, 0, depth)
        changes.append(len(differ((yield look()), plain)) > 20)
    yield playing.save("among %s.png" % when)
    print "seen behind a crate and before it, %s:" % when, changes
    del render.post_world_render


def before_the_world(when):
    """A scene that is drawn into a part of the window before the world is covered by the world's background."""
    scene = studio((-15, 8, 4))
    scene.background_color = 0xff800000
    plain = yield look()
    render.render = lambda: scene.render(0, (0, 0, WIDTH / 2, HEIGHT, 0, 1))
    print "the world wipes away what was there before, %s:" % when, not differ((yield look()), plain)

    # If the scene fills the whole window, its labels must be visible, in both ways to draw it.
    seen = []
    for draw in lambda: scene.render(0, (0, 0, WIDTH, HEIGHT, 0, 1)), scene.render:
        render.render = draw
        bare = yield look()
        label = world.textobject("MMMM", "", scene)
        label.position = vector(0, 7, 0)
        seen.append(len(differ((yield look()), bare)) > 20)
        label.destroy()
    print "labels of a backdrop, %s:" % when, seen
    del render.render


def once_a_frame(where):
    """Each additional canvas costs one draw call, and no post-process stage."""
    counts, ends = [], []
    for index in range(4):
        ends.append(picture(*cell(index)))
        yield look()
        counts.append(profiling.get_dp_num())
    print "draws for each canvas more, %s:" % where, [after - before for before, after in zip(counts, counts[1:])]
    for end in ends:
        end()


def without_a_world():
    """The canvases together are the main view. Lines use the coordinates of the last canvas."""
    world.set_active_scene(None)
    far, near = world2d.canvas(), world2d.canvas()
    far.view_region_size = vector2(4 * WIDTH, 4 * HEIGHT)
    for canvas, place in (far, vector2(0, 0)), (near, vector2(60, 80)):
        image = world2d.image2d(render.texture("yard/crate.png"))
        canvas.add_object(image)
        image.position, image.width, image.height = place, SIZE, SIZE
    yield once_a_frame("without a world")

    switch(STAGES, False)
    plain = yield look()
    scene, body = physics2d.scene(vector2(0, 0)), physics2d.object(physics2d.POLYGON, vector2(20, 10), 1)
    body.position = vector2(180, 80)
    scene.add_object(body)
    render.post_world_render = scene.draw
    columns, rows = zip(*differ((yield look()), plain))
    print "lines over the last canvas:", [abs(seen - wanted) <= 1 for seen, wanted in
                                          zip((min(columns), max(columns), min(rows), max(rows)), (160, 200, 70, 90))]
    switch(["gaussian_blur"], True)
    blurred = differ((yield look()), plain)
    yield playing.save("canvases alone.png")
    print "all canvases are post-processed:", all(any(abs(x - left) < SIZE and abs(y - top) < SIZE for x, y in blurred)
                                                  for left, top in ((60, 80), (90, 60)))
    del render.post_world_render


def scenes_among_canvases():
    """Without a world, each scene is still drawn below the next one and has no background, with and without a stage."""
    switch(["gaussian_blur"], False)
    for when, on in ("without stages", False), ("with one", True):
        switch(["distortion"], on)  # there is nothing to distort
        ends = [cover(*cell(index)) for index, cover in enumerate((scene_in_a_canvas, picture, scene_in_a_canvas))]
        seen = yield look()
        print "scenes among canvases, %s:" % when, [seen.at(*cell(index)) != 0 for index in range(4)]
        for end in ends:
            end()


def outlined_over_the_ui():
    """The UI clips with the stencil buffer, which outlines use too."""
    clip = cc.ClippingNode.create(cc.LayerColor.create(cc.Color4B(255, 255, 255, 255)))
    clip.addChild(cc.LayerColor.create(cc.Color4B(0, 0, 255, 255)))
    cc.Director.getInstance().getRunningScene().addChild(clip)
    scene = studio((0, 0, 5))
    crate, = scene.get_models()
    crate.show_ext_technique(render.EXT_TECH_OUTLINE, True)
    crate.set_ext_technique_var(render.EXT_TECH_OUTLINE, "Color", (0.0, 1.0, 0.0, 1.0))
    zidaruz.render_step.attach_render_step(scene)
    print "a scene over the UI has its outlines:", (yield look()).count(0x00ff00) > 20
