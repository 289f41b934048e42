# Objects that are deleted at the end of the game must not overwrite its last save or its log.
import gc
import logging

import game3d

logging.basicConfig(filename="play.log", filemode="w", format="%(message)s", level=logging.INFO)


def save(text):
    logging.info("Saves %s", text)
    with open("save.txt", "w") as out:
        out.write(text + "\n")


class End(object):
    def __init__(self, end):
        self.end = end

    def __del__(self):
        self.end()


class Circle(object):
    def __init__(self, end):
        self.itself, self.end = self, End(end)


menu = Circle(lambda: logging.info("The menu is gone"))


def init(argument):
    for plugin in "world", "zidaruz":
        game3d.load_plugin(plugin + ".dll")
    game3d.set_sleep_frame(1000)  # the game ends before the next frame is drawn


def start():
    gc.disable()  # otherwise it may be deleted earlier
    Circle(lambda: save("the first run"))
    from zidaruz import cc
    cc.RenderTexture.create(8, 8).saveToFile("painting.png")
    game3d.exit()
