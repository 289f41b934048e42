"""Imports a game's packed scripts. `pack-scripts` puts this into their archive, and the client runs it before it imports
anything."""
import marshal
import sys

import package

FOLDERS = "", "lib/", "engine/", "engine/common/"  # as the client has them on sys.path for loose scripts


class Loader(object):
    def __init__(self, file, folders):
        self.file, self.folders = file, folders

    def load_module(self, name):
        return package.new_module(name, marshal.loads(package.get_file(self.file, "")), self.folders)


class Importer(object):
    def find_module(self, name, folders=None):
        for folder in folders or FOLDERS:
            path = folder + name.rpartition(".")[2]
            if package.find_file(path + "/__init__.kvs", ""):
                return Loader(path + "/__init__.kvs", [path + "/"])
            if package.find_file(path + ".kvs", ""):
                return Loader(path + ".kvs", None)


sys.meta_path.append(Importer())
