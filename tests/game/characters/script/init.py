# Scripts play a character's animations, attach objects to it, get its callbacks, and delete it.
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
    playing.play(scenario())


def xyz(point):
    return tuple(round(value, 2) + 0 for value in (point.x, point.y, point.z))


class Prop(object):
    """Only its model's callback refers to it. It destroys the model when it is deleted."""

    def __init__(self):
        self.model = world.model("yard/crate.gim", scene)
        self.model.lod_callback = self.choose

    def choose(self, level):
        pass

    def __del__(self):
        self.model.destroy()


def scenario():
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
    show("crate.register_on_end_event()")

    show("robot.bind('hand', crate), robot.get_socket_objects('hand') == [crate]")
    crate.scale = vector(0.13, 0.13, 0.13)
    robot.play_animation("walk")
    robot.anim_time = 250
    show("xyz(crate.world_position) == xyz(robot.get_socket_matrix('hand', 1).translation) != (-0.36, 0.68, 0.0)")
    robot.set_bone_prs("head", 1, vector(0, 2, 0))
    show("xyz(robot.get_bone_matrix('head', 1).translation)")
    show("vector(0.5, -2, 0)")
    robot.play_anim_group([("walk", 0, 1, 200, -1), ("wave", 1, 1, 0, -1)], 0)
    yield playing.save("waving.png")

    twin = world.model("robot/robot.gim", scene)
    show("twin.track_model(robot, 'hand', 'hand'), twin.track_model(robot, 'hand'), robot.get_accum_matrix()")
    robot.play_animation("walk", 0)
    robot.anim_time = 250  # at this time the swinging hand of the robot and the hanging hand of the twin are apart
    robot.stop_animation()
    yield
    yield
    show("xyz(twin.get_socket_matrix(0, 1).translation) == xyz(crate.world_position), twin.position.length > 0.01")

    show("robot.is_playing, twin.play_animation('walk'), twin.is_playing, control is robot.get_anim_ctrl(1)")
    levels = []
    twin.lod_config, twin.lod_callback = (1, 100), levels.append
    yield
    show("levels")
    prop = Prop().model
    prop.lod_callback = None
    show("prop.valid")

    show("twin.stop_tracking(), robot.get_all_objects_on_sockets() == [crate], robot.unbind(crate)")
    show("robot.get_socket_count(), robot.get_socket_name(0), robot.get_socket_index('foot'), robot.get_socket_obj(0)")
    show("robot.get_socket_obj_file(99)")
    robot.reset_bones()
    show("robot.bind_bone('head', crate), xyz(crate.world_position), robot.unbind_bone(crate)")
    show("robot.get_root_bone_count(), robot.get_root_bone(), robot.has_bone('head'), xyz(robot.get_bone_prs(1)[0])")
    robot.play_animation("stand")
    left_arm = world.ikbone(2, -180, 180, -180, 180, -180, 180)
    for precision in (0, 20, 0.8), ():  # the hand starts half a meter below the shoulder, and must point left
        robot.set_ik([left_arm], vector(0, -0.5, 0), *precision)
        robot.set_ik_target(vector(-0.7, 1.2, 0))
        yield
        yield
        show("xyz(robot.get_bone_matrix('left arm').up)")
    robot.stop_animation()
    robot.set_ik_target(vector(0.7, 1.2, 0))  # must also work without an animation
    yield
    yield
    show("xyz(robot.get_bone_matrix('left arm').up)")
    robot.stop_ik()
    yield
    yield
    show("xyz(robot.get_bone_matrix('left arm').up)")
    show("robot.disconnect_bone('head'), robot.is_bone_connected(1), robot.connect_bone(1), robot.is_bone_connected(1)")
    show("robot.get_anim_event_count('walk'), robot.get_anim_event_name('walk', 0)")
    show("robot.cache_animation('wave', 1), robot.cache_animation('fly', 1), crate.cache_animation('fly', 1)")
    robot.play_anim_group([("walk", 0, 1, 0, -1), ("wave", 1, 1, 0, -1)], 0)
    control.set_anim_time(120, "wave")
    show("control.get_anim_time('wave'), robot.anim_time")
    control.play_animation("wave", 0)
    control.set_anim_time(120, "wave")
    control.set_anim_rate(2, "wave")
    show("control.cur_anim == control.get_anim_index_by_name('wave'), control.get_playing('wave')")
    show("control.get_anim_time('wave'), control.get_anim_rate('wave'), control.get_anim_at_end('wave')")
    show("control.get_anim_time('fly')")
    control.set_anim_rate(1, "wave")

    transits = []
    robot.register_on_transit_event(lambda model, *rest: transits.append(rest))
    robot.play_animation("wave", 0, 0, 700, world.PLAY_FLAG_NO_LOOP)
    while not transits:
        yield
    robot.clear_events()
    show("transits")

    show("crate.play_sfx_on_trigger('dust.sfx', 0, 'step')")
    show("robot.play_sfx_on_trigger('dust.sfx', 'fly', 'step'), robot.play_sfx_on_trigger('', 'walk', 'step')")
    show("robot.play_sound_on_trigger('game/step', 'walk', 'step'), robot.clear_trigger('walk', None)")
    show("robot.clear_trigger('walk', 1)")
    show("crate.clear_all_triggers(), robot.pause_sound(True), crate.set_sound_priority(3)")
    robot.sfx_level = crate.sfx_level = 2
    robot.volume, robot.async_socket = 0.25, 1
    show("robot.sfx_level, crate.sfx_level, robot.volume, robot.async_socket, crate.async_socket")
    show("setattr(robot, 'sfx_level', 2L)")
    show("robot.enable_post_process(False, True), robot.render(), crate.render(True)")

    world.set_sfx_cache(5)
    robot.play_sfx_on_trigger("dazzle/lamp.sfx", "walk", "step", "hand")
    robot.play_animation("walk", 0, 0, 200)
    while not robot.get_socket_objects("hand"):
        yield
    glow, = robot.get_socket_objects("hand")
    show("type(glow), glow.valid")
    glow.frame_rate = 3
    robot.play_animation("wave", 0)
    yield
    yield
    robot.play_animation("walk", 0, 0, 200)
    while not robot.get_socket_objects("hand"):
        yield
    show("glow.valid, robot.get_socket_objects('hand')[0].frame_rate")
    robot.play_animation("wave", 0)
    yield
    yield
    show("glow.valid, robot.get_socket_objects('hand'), robot.clear_all_triggers(), world.clear_cache()")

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
