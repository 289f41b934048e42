import os
import pkgutil
import runpy
import sys

import rules
import updating  # the module from the page


def init(argument):
    import json
    log("Started", json.dumps(argument))


def start():
    import game3d
    log("version", updating.get_version(), "price", rules.PRICE, "in", rules.__file__)
    log("story", pkgutil.get_data("story", "words.txt").strip(), runpy.run_module("story.chapter")["NUMBER"])
    log("a damaged script leaves", load_damaged())
    if os.path.exists("downloads"):
        load_single_files()
        os.rename("downloads", "done")
        updating.install("done/patch.zip")
    else:
        os.rename("unfinished", "report.txt")
    game3d.exit()


def load_damaged():
    loader = pkgutil.get_loader("rules")
    loader.file = "damaged.kvs"
    try:
        return loader.load_module("damaged")
    except Exception:
        return sys.modules.get("damaged")


def load_single_files():
    def get_old(name):
        return updating.package.kpkpackage("patch").get_raw_file(name)

    for source in lambda name: "spoilt", download, get_old:
        try:
            updating.update(download("index"), ["menu/title.txt"], source)
        except IOError as error:
            log(error)
        log("title", updating.package.get_res_file("menu/title.txt", ""))


def download(name):
    with open("downloads/" + os.path.basename(name), "rb") as file:
        return file.read()


def log(*words):
    with open("unfinished", "a") as file:
        print >> file, " ".join(map(str, words))
