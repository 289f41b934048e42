"""An empty scene, with all modules loaded."""
import game3d

import stage


def init(argument):
    for name in ("world", "terrain", "detour", "collision", "world2d", "physics2d", "zidaruz", "kvmedia", "kvruvolive",
                 "voice", "qel", "social", "kvapp", "ruvomini"):
        game3d.load_plugin(name + ".dll")


def start():
    stage.play()
