"""Imports the packed scripts of a game. `pack-scripts` adds this file to the archive, and the client runs it before it
imports anything else."""
import imp
import marshal
import sys

import package

FOLDERS = "", "lib/", "engine/", "engine/common/"  # the same folders as on sys.path for scripts that are not packed


class Loader(object):
    def __init__(self, file, folders):
        self.file, self.folders = file, folders

    def load_module(self, name):
        code = self.get_code(name)  # before the module is created, so that a damaged file does not leave an empty one
        sys.modules.setdefault(name, imp.new_module(name)).__loader__ = self
        return package.new_module(name, code, self.folders)

    # pkgutil and runpy call these functions.
    def get_code(self, name):
        return marshal.loads(package.get_file(self.file, ""))

    def get_filename(self, name):
        return self.get_code(name).co_filename

    def get_data(self, path):  # for a file that is shipped beside the archive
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
