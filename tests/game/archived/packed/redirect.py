# Imports modules from the script file system: each is a file of compiled code, a package a folder of them.
import marshal
import package
import sys
import threading  # as an importer with a lock does


class Importer(object):
    def find_module(self, name, path=None):
        return self if self.find(name) else None

    def load_module(self, name):
        path, is_package = self.find(name)
        code = marshal.loads(package.get_file(path, ""))
        return package.new_module(name, code, [name.replace(".", "/")] if is_package else None)

    def find(self, name):
        base = name.replace(".", "/")
        for path, is_package in (base + "/__init__.kvs", True), (base + ".kvs", False):
            if package.find_file(path, ""):
                return path, is_package


sys.meta_path.append(Importer())
