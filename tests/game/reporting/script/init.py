import game3d


def init(argument):
    game3d.set_player_info("game 42 user")


def start():
    game3d.crash()
