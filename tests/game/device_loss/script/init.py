import game
import game3d


def init(argument):
    pass


def start():
    game3d.delay_exec(1, game.change_mode)
