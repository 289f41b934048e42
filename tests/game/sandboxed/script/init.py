# The game ends inside the sandbox, which must still restore its setting.
import game3d
import sandbox_rig as box

FUNCTION, CLASS_FUNCTION = 1, 3
volume = 3


def get_volume():
    return volume


def set_volume(value):
    global volume
    volume = value
    with open("volume.txt", "a") as file:
        print >> file, volume


def quit_sandbox():
    box.Exit()
    box.Clear()
    return "left from within"


def init(argument):
    box.InjectProtector("init", "start.missing", CLASS_FUNCTION)
    print "entered:", box.Enter()
    box.Clear()

    box.InjectSetterWithGetter("init", "quit_sandbox", FUNCTION, 0, "quit_sandbox")
    box.Enter()
    print quit_sandbox()


def start():
    box.InjectSetterWithGetter("init", "set_volume", FUNCTION, 0, "get_volume")
    box.InjectProtector("game3d", "exit", FUNCTION)
    print "entered:", box.Enter(), box.IsEntered()
    set_volume(11)
    game3d.exit()
    box.SetPrivileged(True)
    game3d.exit()
