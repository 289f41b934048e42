# An animation graph moves a character with the objects that it carries, and outlives the character.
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
    scene.create_camera(True).set_placement(vector(0, 1, 3), vector(0, 0, -1), vector(0, 1, 0))
    world.set_active_scene(scene)
    playing.play(scenario())


def source(animator, clip):
    node = animator.CreateNode("Source")
    node.clipName = clip
    return node


def scenario():
    robot, crate = world.model("robot/robot.gim", scene), world.model("yard/crate.gim", None)
    show("crate.get_animator()")
    robot.bind("hand", crate)
    crate.scale = vector(0.13, 0.13, 0.13)
    animator = robot.get_animator()
    show("animator is robot.get_animator()")
    yield playing.save("still.png")
    rest = crate.world_position.z

    layers, walk, wave = animator.CreateNode("Layer"), source(animator, "walk"), source(animator, "wave")
    layers.AddChild(walk).targetWeight = 1
    arm = layers.AddChild(wave)
    arm.targetWeight = 1
    arm.SetBoneTreeWeight("hip", 0)
    arm.SetBoneWeight("right arm", 1)
    animator.SetAnimationTree(layers)
    step = playing.Wait()
    robot.register_action_key_event("step", step)
    _, clip, key = yield step
    show("clip, key, abs(crate.world_position.z - rest) > 0.02, robot.get_bone_matrix('right arm', 1).up.y < 0")
    yield playing.save("waving.png")

    def fail():
        layers.AddChild(source(animator, "walk"))
        animator.SetAnimationTree(source(animator, "wave"))
        robot.destroy()
        raise ValueError("on purpose")
    afterwards = playing.Wait()
    walk.phase = wave.phase = 0
    walk.SetExitTimeCallback(0.001, fail)
    wave.SetExitTimeCallback(0.001, afterwards)
    yield afterwards
    show("walk.length, walk.duration, animator.IsAnimationTreeActive()")
    show("source(animator, 'walk')")
    walk.SetExitTimeCallback(0, int)
    animator = layers = None
    arm.targetWeight = 0.5
    show("arm.SetAsSyncMaster(), wave.phase")
    show("arm.SetBoneWeight('hip', 1)")
