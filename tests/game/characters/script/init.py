# A character as scripts play it, hang things on it, are called by it and lose it.
import game3d
import playing
from math3d import vector
from playing import show


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world, scene
    import world
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff26303f, 0xff808890
    scene.create_light(world.LIGHT_TYPE_DIRECTION).direction = vector(0.4, -0.6, -0.6)
    scene.create_camera(True).set_placement(vector(1.2, 1, 3), vector(-0.37, 0, -0.93), vector(0, 1, 0))
    world.set_active_scene(scene)
    playing.play(story())


def xyz(point):
    return tuple(round(value, 2) + 0 for value in (point.x, point.y, point.z))


def story():
    robot, crate = world.model("robot/robot.gim", scene), world.model("yard/crate.gim", None)
    control = robot.get_anim_ctrl(world.ANIM_TYPE_SKELETAL)
    show("robot.get_anim_names(), robot.cur_anim_name, control.anim_count")
    show("robot.play_animation('fly'), robot.play_animation(99), crate.play_animation(0)")
    show("robot.play_animation(3.5)")
    show("robot.get_anim_length('fly')")
    show("robot.get_anim_event_time('walk', 1), robot.has_anim_event('fly', 'step')")
    show("robot.play_anim_group([('walk', 0, 1, 0)])")
    show("robot.get_bone_count(), robot.get_parent_bone(robot.get_bone_by_name('HEAD')), robot.get_bone_matrix('tail')")
    show("robot.get_bone_name(77)")
    show("crate.set_ik([]), crate.set_ik_target(vector(1, 2, 3)), robot.set_update_freq(0)")
    show("crate.set_light_channel(0x80000001), crate.get_light_channel(), crate.get_anim_ctrl(2).anim_count")
    show("crate.register_on_end_event(show)")

    show("robot.bind('hand', crate), robot.get_socket_objects('hand') == [crate]")
    crate.scale = vector(0.13, 0.13, 0.13)
    robot.play_animation("walk")
    robot.anim_time = 250
    show("xyz(crate.world_position) == xyz(robot.get_socket_matrix('hand', 1).translation) != (-0.36, 0.68, 0.0)")
    robot.set_bone_prs("head", 1, vector(0, 2, 0))
    show("xyz(robot.get_bone_matrix('head', 1).translation)")
    robot.play_anim_group([("walk", 0, 1, 200, -1), ("wave", 1, 1, 0, -1)], 0)
    yield playing.save("waving.png")

    twin = world.model("robot/robot.gim", scene)
    show("twin.track_model(robot, 'hand', 'hand'), twin.track_model(robot, 'hand'), robot.get_accum_matrix()")
    robot.stop_animation()
    yield
    yield
    show("xyz(twin.get_socket_matrix(0, 1).translation) == xyz(crate.world_position), twin.position.length > 0.01")

    show("robot.is_playing, twin.play_animation('walk'), twin.is_playing, control is robot.get_anim_ctrl(1)")
    levels = []
    twin.lod_config, twin.lod_callback = (1, 100), levels.append
    for frame in range(130):  # it is asked every 60
        yield
    show("levels")

    calls = []

    def note(model, *arguments):
        calls.append(arguments)
    robot.register_action_key_event("step", note, "data")
    robot.register_on_end_event(note, False)
    show("robot.register_on_end_event(note)")
    show("robot.register_anim_key_event('wave', 'step', note)")
    robot.anim_rate = 4
    robot.play_animation("walk", 0, 0, 0, world.PLAY_FLAG_NO_LOOP)
    while control.is_playing:
        yield
    yield
    yield
    show("calls")

    robot.unregister_event(note, "step")
    robot.register_action_key_event("step", lambda model, *rest: (calls.append("last"), model.destroy()))
    del calls[:]
    robot.play_animation("walk")
    while not calls:
        yield
    yield
    show("calls")
    show("control.anim_time")
