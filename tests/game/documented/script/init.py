# Plays the game of docs/first-game.md with the examples of each page.
import os

import pictures
import promises
import reader
import recipes


def init(argument):
    pass


def start():
    reader.begin(scenario())


def scenario():
    pages = sorted(set(os.listdir("games")) - {"everything", "network"})  # network needs a server: see two_players
    for page in pages + ["everything"]:
        yield reader.play(page)
        for module in pictures, promises, recipes:
            for promise in module.OF_PAGES.get(page, ()):
                yield reader.show(page, promise)
    print "All examples have run."
