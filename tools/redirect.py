"""Imports a game's packed scripts. `pack-scripts` puts this into their archive, and the client runs it before it imports
anything."""
import imp
import marshal
import sys

import package

FOLDERS = "", "lib/", "engine/", "engine/common/"  # as the client has them on sys.path for loose scripts


class Loader(object):
    def __init__(self, file, folders):
        self.file, self.folders = file, folders

    def load_module(self, name):
        code = self.get_code(name)  # before there is a module: a damaged file must not leave an empty one
        sys.modules.setdefault(name, imp.new_module(name)).__loader__ = self
        return package.new_module(name, code, self.folders)

    # What pkgutil and runpy ask for.
    def get_code(self, name):
        return marshal.loads(package.get_file(self.file, ""))

    def get_filename(self, name):
        return self.get_code(name).co_filename

    def get_data(self, path):  # of a file that is shipped beside the archive
        with open(path, "rb") as file:
            return file.read()

    def is_package(self, name):
        return self.folders is not None


class Importer(object):
    def __init__(self, folders=FOLDERS):
        self.folders = folders

    def find_module(self, name, folders=None):
        for folder in folders or self.folders:
            path = folder + name.rpartition(".")[2]
            if package.find_file(path + "/__init__.kvs", ""):
                return Loader(path + "/__init__.kvs", [path + "/"])
            if package.find_file(path + ".kvs", ""):
                return Loader(path + ".kvs", None)


def get_importer(folder):
    if not package.find_file(folder + "__init__.kvs", ""):
        raise ImportError
    return Importer([folder])


sys.meta_path.append(Importer())
sys.path_hooks.append(get_importer)
