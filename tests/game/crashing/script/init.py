import game3d


def init(argument):
    pass


def start():
    game3d.crash()
