# Runs the documentation's examples one after the other. Those of a page share their names, as a reader takes them.
import glob
import re
import traceback

import game3d
import playing
import render

import pictures
import promises
import recipes
import stage

# These are games of their own: first_game, two_players.
ELSEWHERE = "first-game", "network"


def init(argument):
    stage.load_plugins()


def start():
    playing.play(story())


def story():
    promised = {}
    for told in pictures, promises, recipes:
        for page in told.OF_PAGES:
            promised[page] = promised.get(page, ()) + told.OF_PAGES[page]
    pages = dict((page, []) for page in promised)
    for path in sorted(glob.glob("examples/*.python")):
        pages.setdefault(re.match(r"examples/(.*)_", path).group(1), []).append(path)
    for page in sorted(pages):
        if page not in ELSEWHERE:
            yield read(page, pages[page], promised.get(page, ()))
    import world
    for path in glob.glob("res/fx/effects_*.sfx"):
        world.sfx(path[4:])  # tells of whatever it does not know
    print "All examples have run."


def read(page, examples, promised):
    names, step = stage.set_up(page), render.logic
    for path in examples:
        print "--", path
        with open(path) as text:
            example = text.read().replace("https://example.org", "http://127.0.0.1:9")  # where nobody answers
        try:
            exec compile(example, path, "exec") in names
        except Exception:
            traceback.print_exc()
        if render.logic != step:
            render.logic()
            render.logic = step
        for _ in range(3):
            yield
    for promise in promised:
        print "--", promise.__name__
        yield promise(**names)
    render.render = None
