import sys

import game3d
import package


def init(argument):
    pass


def start():
    show("before")
    write_archive()
    game3d.load_package("patch.kpk")
    show("patched")
    game3d.unload_package("patch.kpk")
    show("without")
    sys.exit()


def show(when):
    print when, package.get_res_file("hello.txt", ""), package.find_res_file("ui/long.txt", "")
    if package.find_res_file("ui/long.txt", ""):
        print package.get_res_file("ui/long.txt", "") == "patched " * 1000


def write_archive():
    writer = package.kpkrawwriter()
    print "open", writer.open("patch.kpk", read("index"))
    for name in "hello.txt", "ui/long.txt":
        print "add", name, writer.add(name, read(name.split("/")[-1]))
    print "damaged", writer.add("hello.txt", "hatched")
    print "flush", writer.flush()
    print "alone", package.kpkpackage("patch").get_file("hello.txt")


def read(name):
    with open("download_" + name, "rb") as download:
        return download.read()
