import render

import player


def init(argument):
    pass


def start():
    render.logic = player.take_turn
