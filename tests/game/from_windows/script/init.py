# -*- coding: utf-8 -*-
"""Reading and writing must use the same file for a name, in any combination of upper and lower case."""
import os

import C_file
import game3d
import _tinyxml
import packing
import package
import playing
import render

KINDS = []  # tuples: a file name as in res/Made, and a function that writes such a file


def kind(name):
    def add(write):
        KINDS.append((name, write))
        return write
    return add


@kind("Archive.kpk")
def write_archive(path):
    writer = package.kpkrawwriter()
    assert writer.open(path, packing.index([("text.txt", "new", 3, packing.STORED, 0)]))
    assert writer.add("text.txt", "new") and writer.flush()
    game3d.load_package(path)
    assert C_file.get_res_file("Made/Archive/text.txt", "") == "new"


@kind("Document.Xml")
def write_document(path):
    document = _tinyxml.TiXmlDocument()
    document.AddElement("new")
    assert document.SaveFile(path)


@kind("Picture.Png")
def write_picture(path):
    yield playing.save(path)


@kind("Way.Trk")
def write_track(path):
    game3d.load_plugin("world.dll")
    import world
    assert world.track("round.trk").save(path)


@kind("Said.Wav")
def write_recording(path):
    game3d.load_plugin("voice.dll")
    import voice
    assert voice.start_recording(path, "wav", 1, 8000)
    yield
    voice.stop_recording()


@kind("Cache_Identity")
def write_effect_cache(path):
    render.create_effect_cache({}, os.path.basename(os.path.dirname(path)), "effects.xml")


def scenario():
    packs = [C_file.get_res_file("Packs/%04d/text.txt" % number, "") for number in range(2000)]
    print "every archive is there:", packs == map(str, range(2000))
    for name in "Data/base.txt", "data/base.txt", "DATA/PATCH.TXT", "data/карта.txt", "data/none.txt":
        print name, C_file.find_res_file(name, "") and C_file.get_res_file(name, "")

    os.mkdir("res/Made")
    for name, write in KINDS:
        with open("res/Made/" + name, "wb") as standing:
            standing.write(packing.archive("text.txt", "old"))
        old = C_file.get_res_file("Made/" + name, "")
        yield write("res/made/" + name.lower())
        new = C_file.get_res_file("Made/" + name, "")
        print name, "is replaced:", new != old, "and read by any name:", all(
            C_file.get_res_file(other, "") == new for other in ("made/" + name.lower(), "MADE/" + name.upper()))
    print "nothing stands beside them:", sorted(os.listdir("res/Made")) == sorted(name for name, write in KINDS), \
        os.path.exists("res/made")


def init(argument):
    pass


def start():
    playing.play(scenario())
