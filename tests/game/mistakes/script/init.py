# Makes common mistakes, one after the other. Each must give one line on the terminal, with its place if that helps.
import audio
import game3d
import re
import render
import sys
import threading
import traceback


def init(argument):
    for plugin in "world", "world2d", "detour", "physics2d", "zidaruz":
        game3d.load_plugin(plugin + ".dll")


def missing_label():
    from zidaruz import cc
    label = cc.Label.create()
    yield
    yield
    try:
        label.setPosition(1, 2)
    except RuntimeError:
        traceback.print_exc()
    scene = cc.Scene.create()
    cc.Director.getInstance().runWithScene(scene)
    try:
        scene.addChild(label)
    except RuntimeError:
        traceback.print_exc()
    scene.setPosition("left", 3)


def wrong_scene():
    import world
    world.sfx("typos.sfx", world.scene())


def wrong_names():
    import world
    scene = world.scene()
    robot = world.model("robot/robot.gim", scene)
    robot.play_animation("wlak")
    robot.play_animation(9)
    robot.show_ext_technique(99, True)
    robot.disconnect_bone("elbwo")
    for _ in 1, 2:
        print "triggers:", [robot.play_sfx_on_trigger("dazzle/thud.sfx", "wave", "stpe"),
                            robot.play_sound_on_trigger("yard/knock", "wave", "stpe")]
    for name in "Alpah", "DiffuseMtl": robot.all_materials.set_var(name, 1)
    robot.all_materials.set_texture("Tex0", "robot/rbot.png")
    materials = robot.all_materials, robot.get_sub_material(0)
    for number, material in enumerate(materials):
        material.set_texture("Tex0", "parts.txg|none%d" % number)
        material.set_texture("Tex9%d" % number, "")
        material.transparent_mode = 98 + number
        material.transparent_mode = 0
        material.set_var("SpecularPower", 16)
    print "powers:", [material.get_var("SpecularPower") for material in materials]
    render.set_post_process_active("blom", True)
    scene.scene_detour.get_path("peple", robot.position, robot.position)
    audio.play_event("yard/knok")
    for name in "sounds/be.wav", "parts.txg": audio.play_sound(name)
    scene.create_light(99)
    light = scene.create_light(world.LIGHT_TYPE_POINT)
    light.enable = False
    light.enable = 1
    print "lit:", light.enable
    scene.create_light(world.LIGHT_TYPE_SPOT).enable_shadow = True


def missing_shadow():
    import world
    scene = world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    scene.create_light(world.LIGHT_TYPE_DIRECTION).enable_shadow = True
    yield
    yield
    world.set_active_scene(None)


def wrong_numbers():
    audio.load_events("sounds/yard.fev")
    audio.set_music_volume(float("nan"))
    for _ in 1, 2:
        audio.set_music_volume(70.5)
    print "loudness:", audio.get_music_volume()


def wrong_indices():
    import physics2d
    import world
    import world2d
    from math3d import matrix, vector, vector2
    scene = world.scene()
    world.model("robot/robot.gim", scene).shadow_type = 7
    track = world.track("flight/round.trk")
    track.set_key_transform(999, matrix())
    track.remove_key(0)
    track.set_key_time(998, 5)
    world2d.track().cycle_type = 9
    world2d.sfxcolor().cycle_type = -1
    world2d.particle().cycle_type = 8
    shape = world.primitives(scene)
    shape.create_point([vector(0, 0, 0)])
    shape.set_vert(97, 1, 2, 3)
    shape.create_poly4([(vector(0, 0, 0),) * 4] * 16385)
    panel = world.simuiobject(render.texture.create_empty(8, 8, 0), scene)
    image = panel.add_image_ui(0, 0, 8, 8, 0, 0)
    panel.set_ui_pos(image, 1, 1)
    panel.set_ui_pos(96, 1, 1)
    panel.set_text(image, "a picture says no words")
    ball = physics2d.object(physics2d.SPHERE, 1)
    ball.create_fixture(physics2d.SPHERE, 2)
    flat = physics2d.scene(vector2(0, -10))
    flat.add_object(ball)
    ball.destroy_fixture(65536)
    print "shapes:", ball.get_fixture_length()


def missing_images():
    global picture
    picture = render.texture("menu/buton.png")
    from zidaruz import cc
    cc.Sprite.create("menu/buton.png")
    cc.Sprite.create("menu/parst.png", cc.Rect(0, 0, 8, 8))
    cc.Sprite.create().setTexture("menu/imgae.png")
    cc.SpriteFrame.create("menu/frmae.png", cc.Rect(0, 0, 8, 8))


def missing_cursors():
    for name in "menu/atack.cur", "menu/button.png", "":
        game3d.set_sys_cursor(name)


def wrong_thread():
    """A worker thread creates and moves objects that only the main thread may change."""
    import world
    from zidaruz import cc
    scene = world.scene()
    lamp = scene.create_light(world.LIGHT_TYPE_POINT)
    for work in (lambda: world.model("robot/robot.gim", scene), lambda: cc.Sprite.create("menu/button.png"),
                 lambda: setattr(lamp, "position", lamp.position)):
        worker = threading.Thread(target=work)
        worker.start()
        worker.join()
    print "made aside:", len(scene.get_models())


def missing_font():
    from zidaruz import cc, ccui
    scene = cc.Scene.create()
    cc.Director.getInstance().runWithScene(scene)
    scene.addChild(ccui.Text.create("hello", "fonts/titel.ttf", 20))
    yield


def wrong_files():
    import world
    from zidaruz import cc, ccui
    ccui.Text.create("Ren\xc3\xa9"[:4], "", 20)
    render.text("Zo\xc3\xab"[:3]).size
    cc.GLProgram.createWithFilenames("menu/glwo.vs", "menu/glow.ps")
    scene = world.scene()
    scene.scene_detour.load_config("peolpe", "yard/robot_ways.xml")
    game3d.register_timer(64, 100, wrong_files)
    game3d.set_gesture_property(game3d.GT_Sweep, "dir_count", 4)
    game3d.delay_exec(0, missing_cursors())


class Terminal(list):
    write = list.append


def fail_in_every_frame():
    """Exceptions that a callback raises in each frame are not logged in full every time, but all are counted."""
    import physics2d
    from math3d import vector2
    from zidaruz import cc
    calls = {}

    def failing(name, describe=str):
        def fail(*arguments):
            calls[name] = calls.get(name, 0) + 1
            raise ValueError("%s, call %s" % (name, describe(calls[name])))
        return fail

    flat = physics2d.scene(vector2(0, -10))  # one ball rests on the other
    for height in 0, 1.9:
        ball = physics2d.object(physics2d.SPHERE, 1, 1)
        flat.add_object(ball)
        ball.position = vector2(0, height)
        ball.body_type = physics2d.DYNAMIC_BODY if height else physics2d.STATIC_BODY
    flat.collided_callback = failing("physics")
    node = cc.Scene.create()
    cc.Director.getInstance().replaceScene(node)
    node.schedule(failing("UI"), 0, "")
    timer = game3d.register_timer(1, failing("timer", lambda call: "again " * call))
    game3d.activate_timer(timer, True)
    render.render, render.post_logic = failing("render"), failing("post_logic")
    log, sys.stderr = sys.stderr, Terminal()
    while len(calls) < 5 or min(calls.values()) < 15:
        flat.update(0.02)
        yield
    render.render = render.post_logic = None
    node.unschedule("")
    game3d.unregister_timer(timer)

    def logged(form):
        return re.findall("(?m)" + form, "".join(sys.stderr))

    more = r": ValueError: .* (\d+) (?:times|more)"
    while len(logged("^ValueError")) + sum(map(int, logged(more))) < sum(calls.values()):
        yield
    names = [name for name in sorted(calls) if len(logged("^ValueError: " + name)) < calls[name]]
    sys.stderr = log
    print "counted:", names


def missing_items():
    source = "items.xml"

    def need(number):
        raise KeyError("item %d is not in %s" % (number, source))

    for number in 3, 17, 20:
        game3d.delay_exec(0, need, (number,))
    game3d.delay_exec(0, need)
    sys.excepthook = lambda kind, error, call: call.tb_frame.f_locals and sys.__excepthook__(kind, error, call)
    yield
    yield
    sys.excepthook = sys.__excepthook__


def errors_at_exit():
    def fail():
        raise ValueError("at last")

    for _ in range(3):
        game3d.delay_exec(0, fail)
    yield
    yield


def unusual_errors():
    def greet():
        render.post_logic = recur
        raise ValueError(u"na\xefve")

    def recur():
        render.post_logic = None
        recur()

    log, sys.stderr = sys.stderr, Terminal()
    render.post_logic = greet
    while render.post_logic:
        yield
    logged, sys.stderr = "".join(sys.stderr), log
    print [line for line in logged.splitlines() if "Error: " in line], "in", logged.count("\n") // 100, "hundred lines"


def broken_terminal():
    class Panel(object):
        """This panel is closed, so everything else goes to the log."""
        def write(self, text):
            sys.stderr = log
            log.write(text)

    log = sys.stderr
    for word, sys.excepthook in ("closed", sys.excepthook), ("shut", lambda *error: sys.__excepthook__(*error)):
        sys.stderr = Panel()
        game3d.delay_exec(0, int, (word,))
        yield
        yield
    sys.excepthook = sys.__excepthook__


def typos():
    import world
    for _ in 1, 2:
        world.sfx("typos.sfx")


MISTAKES = (wrong_names, missing_shadow, wrong_numbers, wrong_indices, missing_images, missing_cursors, wrong_thread,
            missing_font, wrong_files, fail_in_every_frame, missing_items, unusual_errors, broken_terminal, typos,
            wrong_scene, missing_label, errors_at_exit)


def scenario():
    for mistake in MISTAKES:
        try:
            for _ in mistake() or ():
                yield
        except Exception:
            traceback.print_exc()
    print u"Das war sch\xf6n."
    sys.exit("no save folder")


def start():
    print "start"
    render.logic = scenario().next
    undefined
