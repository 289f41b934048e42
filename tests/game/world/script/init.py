import game3d


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    import game
    game.start()
