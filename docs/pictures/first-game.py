import render

from init import find, take, wait


def game():
    """The finished game, after its camera has moved in front of the hero."""
    story, first = render.logic, {}
    exec find("def show_button") in first
    first["start"]()
    render.logic = story  # start() has replaced it by the game's step()
    first["angle"] = 2.9
    first["step"]()
    yield wait(2)
    yield take("first-game.jpg", 800, 600)


PICTURES = game,
