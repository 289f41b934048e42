# Imports modules from the script file system. Modules are files of compiled code, packages are folders of them.
import marshal
import package
import sys
import threading  # importers with a lock need it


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
