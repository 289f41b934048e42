# Scripts highlight a character in every possible way.
import game3d
import playing
import render
from math3d import vector
from playing import look, show

GOLD = (1.0, 0.6, 0.2, 1.0)
KINDS = "OUTLINE", "SMOOTH_OUTLINE", "GLOW", "HALO", "XRAY", "EMPHASIZE", "PLANE_SHADOW_SHADER"


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    playing.play(scenario())


def build():
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff26303f, 0xff707888
    scene.create_light(world.LIGHT_TYPE_DIRECTION).direction = vector(0.45, -0.7, 0.55)
    scene.create_camera(True).set_placement(vector(0, 2, -3.2), vector(0, -0.35, 1), vector(0, 1, 0))
    world.set_active_scene(scene)
    world.model("yard/floor.gim", scene).receive_shadow = True
    crate = world.model("yard/crate.gim", scene)
    crate.position, crate.scale = vector(-0.4, 0.45, -1), vector(0.45, 0.45, 0.45)
    return scene, world.model("robot/robot.gim", scene)


def scenario():
    scene, robot = build()
    for stage in "glow", "halo", "smooth_outline":
        for channel in 0, 1:
            render.set_post_process_active(stage, True, channel)
    plain = yield look()

    for name in KINDS:
        kind = getattr(render, "EXT_TECH_" + name)
        robot.show_ext_technique(kind, True)
        if name != "PLANE_SHADOW_SHADER":
            robot.set_ext_technique_var(kind, "Color", GOLD)
        if name == "OUTLINE":
            robot.set_ext_technique_var(kind, "Width", 2.0)
        if name in ("GLOW", "HALO"):
            robot.set_ext_technique_var(kind, "UseSrcColor", False)
        changed = sum(a != b for a, b in zip(plain.pixels, (yield look()).pixels))
        yield playing.save(name.lower() + ".png")
        robot.show_ext_technique(kind, False)
        print "%s shows: %s, and goes: %s" % (name, changed > 50, (yield look()) == plain)

    outline = render.EXT_TECH_OUTLINE
    robot.show_ext_technique(outline, True)
    seen = yield look()
    print "it has kept its colour:", seen.count(0xff9933) > 50

    class Destroyer(object):
        def __float__(self):
            robot.destroy()
            return 1.0

    show("robot.show_ext_technique(render.EXT_TECH_CPU_GLOW, True), robot.set_ext_technique_var(6, 'Color', None)")
    show("robot.set_submesh_glow_index(0, 255)")
    show("robot.set_ext_technique_var(outline, 'Color', (1, 0.0))")
    show("robot.set_ext_technique_var(outline, 'Color', ())")
    show("robot.set_ext_technique_var(outline, 'Color', (1.0, Destroyer()))")
    show("robot.show_ext_technique(outline, False)")
    yield look()
