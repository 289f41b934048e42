from init import find, take, wait


def game():
    """The finished game, after its camera has moved in front of the hero."""
    first = {}
    exec find("def turn_camera") in first
    first["angle"] = 2.9
    first["turn_camera"]()
    yield wait(2)
    yield take("first-game.jpg", 800, 600)


PICTURES = game,
