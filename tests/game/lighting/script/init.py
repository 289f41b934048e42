# Scripts change shadows, reflections and plants.
import game3d
import playing
import render
from math3d import vector
from playing import show

UP = vector(0, 1, 0)


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def scenario():
    show("world.set_veg_hitter_enable(True), world.get_veg_hitter_enable()")
    for chapter in shadows, shadows_of_deferred_lighting, planar_shadows, garden:
        yield chapter()


def enter(stage, eye, target):
    global scene, camera
    scene, camera = stage, stage.create_camera(True)
    camera.set_placement(eye, target - eye, UP)
    world.set_active_scene(scene)


def add_slabs(position, scale):
    slabs = world.model("yard/floor.gim", scene)
    slabs.position, slabs.scale = position, scale
    return slabs


def print_light(moment):
    seen = yield playing.look()
    places = [vector(x, 0, 0) for x in -30, 30]
    print moment + ":", ["lit" if seen.at(*camera.world_to_screen(place)) & 0xff > 60 else "dark" for place in places]


def shadows():
    global sun, ground
    enter(world.scene(), vector(0, 40, -160), vector(0, 20, 0))
    ground, roof = add_slabs(vector(0, 0, 0), vector(30, 1, 30)), add_slabs(vector(0, 30, 0), vector(2, 1, 6))
    ground.receive_shadow = roof.cast_shadow = True
    sun = scene.create_light(world.LIGHT_TYPE_DIRECTION)
    sun.direction = vector(1, -1, 0)
    yield print_light("no shadow")
    sun.enable_shadow = True
    yield print_light("a new light's")
    sun.set_shadow_caster_info(0, 0)
    sun.direction, sun.shadow_quality = vector(-1, -1, 0), world.SHADOWMAP_QUALITY_HIGH
    yield print_light("fitted to the view")
    render.enable_defered_lighting(True)
    yield print_light("deferred")
    render.enable_defered_lighting(False)
    roof.position = vector(float("nan"), 0, 0)
    yield print_light("without a caster")
    roof.position = vector(0, 30, 0)
    sun.set_shadow_caster_info(float("nan"), float("inf"))
    yield print_light("fitted to nonsense")


def shadows_of_deferred_lighting():
    open("res/late.xml", "w").write(
        '<file><light Usage="33" DeferedShadowEnable="true" Direction="-1,-1,0"/></file>')
    sun.enable_lit = sun.enable_shadow = False
    late = world.light("late.xml", scene) # without a reference it would be deleted immediately
    yield print_light("only lit")
    render.enable_defered_lighting(True)
    yield print_light("also shaded")
    render.enable_defered_lighting(False)
    yield print_light("only lit again")


def planar_shadows():
    yield
    show("ground.add_shadow((UP, UP), sun), ground.add_shadow((UP, UP), sun, 1), ground.shadow_type")
    show("ground.add_shadow((UP, 1), sun)")
    show("ground.add_shadow((UP, UP), camera)")
    sun.destroy()
    show("ground.add_shadow((UP, UP), sun)")
    ground.shadow_type, ground.shadow_visible = 1, False
    show("ground.set_shadow_alpha(0, 9), ground.clear_shadows(), ground.shadow_type")


def garden():
    meadow = world.scene("meadow/meadow.scn")
    pond = meadow.get_model("pond").world_position
    enter(meadow, pond * 0.4 + UP, pond)
    show("scene.vegetation_enable, scene.mirror_reflect, scene.mirror_cull_radius, world.get_veg_hitter_enable()")
    scene.viewer_position = pond
    while scene.get_progress() < 1:
        yield
    bare = yield playing.look()
    scene.vegetation_enable, scene.vegetation_density = True, 2
    grown = yield playing.look()
    show("grown != bare, scene.vegetation_density")
    scene.vegetation_enable = False
    show("scene.vegetation_enable")

    water = camera.world_to_screen(pond)
    scene.mirror_reflect = world.MIRROR_REFLECT_NONE
    blank = yield playing.look()
    scene.mirror_reflect, scene.mirror_cull_radius, scene.mirror_cull_center = world.MIRROR_REFLECT_SKY, 1, pond
    near = yield playing.look()
    scene.mirror_cull_center = vector(0, 0, 0)
    far = yield playing.look()
    print "the pond mirrors:", [seen.at(*water) == bare.at(*water) for seen in blank, near, far]
    show("scene.mirror_cull_center = 1")

    scene.mirror_cull_radius, scene.vegetation_enable = 0, True
    walker = world.model("yard/crate.gim", scene)
    walker.veg_hitter_enable, walker.veg_hitter_radius, walker.visible = True, float("inf"), False
    show("walker.veg_hitter_enable = 1")
    yield
    render.set_render_mode(96, 64, 32, True, 0)
    yield
    again = yield playing.look()
    print "after a reset, the pond:", again.at(*water) == bare.at(*water), "the grass:", again != bare
    render.post_world_render = lambda: scene.translate_all(UP)  # between queueing and drawing
    yield playing.look()
    del render.post_world_render
    moved = yield playing.look()
    print "after a move, the pond:", moved.at(*water) == bare.at(*water), "the grass:", moved != bare
    scene.unload(0)
    yield playing.look()
