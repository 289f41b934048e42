# A battle without any mistakes by the author. The game ends in the middle of it. Nothing may be logged, not even at the
# end.
import Queue
import threading

import audio
import game3d
import playing
import render

jobs = Queue.Queue()


def init(argument):
    for plugin in "world", "zidaruz":
        game3d.load_plugin(plugin + ".dll")


def start():
    playing.play(scenario())


def scenario():
    import world
    scene = world.scene()
    scene.create_camera(True)
    world.set_active_scene(scene)
    game3d.set_sys_cursor("menu/attack.cur")
    game3d.set_sys_cursor("")
    yield fight(world, scene)
    yield dissolve()
    start_worker(world)
    leave_objects(world, scene)


def fight(world, scene):
    for _ in range(20):
        hero = world.model("robot/robot.gim", scene)
        frozen = world.sfx("fx/frozen.sfx")
        frozen.set_parent(hero)
        hero.play_sfx_on_trigger("fx/knock.sfx", "walk", "step")
        yield
        hero.destroy()
    with open("log.txt") as log:
        print "notes:", log.read().count("MtlCtrlSfx")


def dissolve():
    from zidaruz import cc
    scene = cc.Scene.create()
    cc.Director.getInstance().runWithScene(scene)
    sprite = cc.Sprite.create("menu/button.png")
    scene.addChild(sprite)
    sprite.getGLProgramState().setUniformTexture("mask2", sprite.getTexture())
    yield


def start_worker(world):
    """A worker thread that waits for its next job when the game ends."""
    room = world.scene()
    world.model("robot/robot.gim", room)

    def work():
        begun.set()
        jobs.get()
        room.update()
    begun = threading.Event()
    worker = threading.Thread(target=work)
    worker.daemon = True
    worker.start()
    begun.wait()


def leave_objects(world, scene):
    for _ in range(20):
        world.sfx("fx/knock.sfx", scene=scene).register_event(world.sfx.destroy)
    audio.play_sound("sounds/knock.wav")
    game3d.delay_exec(60000, leave_objects, (world, scene))
    game3d.activate_timer(game3d.register_timer(60000, leave_objects), True)
    world.create_model_async("robot/robot.gim", leave_objects)
