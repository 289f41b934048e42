# What authors do wrong, one after the other. The terminal has a line for each, with the place where that helps.
import audio
import game3d
import render
import sys
import traceback


def init(argument):
    for plugin in "world", "detour", "physics2d", "zidaruz":
        game3d.load_plugin(plugin + ".dll")


def lost_label():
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
    robot.all_materials.set_texture("Tex0", "robot/rbot.png")
    render.set_post_process_active("blom", True)
    scene.scene_detour.get_path("peple", robot.position, robot.position)
    audio.play_event("yard/knok")
    audio.play_sound("sounds/be.wav")
    light = scene.create_light(world.LIGHT_TYPE_POINT)
    light.enable = False
    light.enable = 1
    print "lit:", light.enable


def wrong_numbers():
    audio.load_events("sounds/yard.fev")
    audio.set_music_volume(float("nan"))
    for _ in 1, 2:
        audio.set_music_volume(70.5)
    print "loudness:", audio.get_music_volume()


def lost_picture():
    global picture
    picture = render.texture("menu/buton.png")
    from zidaruz import cc
    cc.Sprite.create("menu/buton.png")
    cc.Sprite.create("menu/parst.png", cc.Rect(0, 0, 8, 8))


def typos():
    import world
    for _ in 1, 2:
        world.sfx("typos.sfx")


def story():
    for mistake in wrong_names, wrong_numbers, lost_picture, typos, wrong_scene, lost_label:
        try:
            for _ in mistake() or ():
                yield
        except Exception:
            traceback.print_exc()
    print u"Das war sch\xf6n."
    sys.exit("no save folder")


def start():
    print "start"
    render.logic = story().next
    undefined
