# The documentation's examples, in one game that grows: in the order of docs/README.md, and on Direct3D in that in which one comes
# by the pages who follows every link.
import glob

import game3d

import first_game
import own
import pictures
import promises
import reader
import recipes

# These are games of their own: first_game, two_players.
ELSEWHERE = "first-game", "network"


def init(argument):
    first_game.init(argument)
    for plugin in reader.PLUGINS:
        game3d.load_plugin(plugin + ".dll")


def start():
    first_game.start()
    assert abs(first_game.camera.position) > 6  # in front of all, also for an example that takes over render.logic
    reader.begin(scenario())


def scenario():
    order = "clicked" if game3d.get_render_device() == game3d.DEVICE_D3D9 else "listed"
    with open("examples/%s.txt" % order) as pages:
        for page in pages.read().split("\n"):
            if page not in ELSEWHERE:
                yield read(page)
    yield reader.press_button("everything")
    print "All examples have run."


def read(page):
    paths = sorted(glob.glob("examples/%s_*.python" % page))
    made_here = set()
    own.make(page, reader.names)
    for path in paths:
        yield reader.paste(page, path, made_here)
    for module in pictures, promises, recipes:
        for promise in module.OF_PAGES.get(page, ()):
            yield reader.show(promise)
    if any("ui." in open(path).read() for path in paths):
        yield reader.press_button(page)
