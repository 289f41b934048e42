"""What the examples name without making it, as the page's own text introduces it."""
import math
import os
import shutil

import audio
import game3d
import math3d
import render
from math3d import matrix, vector, vector2

PLUGINS = "world", "world2d", "collision", "detour", "physics2d", "zidaruz", "kvmedia", "kvruvolive"


def load_plugins():
    for plugin in PLUGINS:
        game3d.load_plugin(plugin + ".dll")


class Ware(object):
    name = "sword"


def set_up(page):
    import collision
    import media
    import physics2d
    import ruvolive
    import world
    import world2d
    import zidaruz
    from zidaruz import cc, ccui
    zidaruz.clear_post_ui_process()
    scene = world.scene()
    world.set_active_scene(scene)
    crate = world.model("yard/crate.gim", scene)
    names = dict(
        locals(),
        math=math, math3d=math3d, audio=audio, game3d=game3d, render=render,
        matrix=matrix(), vector=vector, vector2=vector2,
        hero=world.model("robot/robot.gim", scene), camera=scene.create_camera(True),
        position=vector(0, 0, 0), place=vector(1, 0, 0), x=10, y=10,
    )
    for name in "enemy", "model", "tree", "ground", "screen", "player":
        names[name] = crate
    names.update(OWN.get(page, lambda **names: {})(**names))
    return names


def show_ui(cc, **names):
    scene = cc.Scene.create()
    cc.Director.getInstance().runWithScene(scene)
    return {"scene": scene, "ui": scene, "wares": [Ware()], "buy": ignore, "follow": ignore, "on_buy": ignore}


def show_cards(cc, ccui, **names):
    """Two lists side by side, three cards in the first, and a potion between them."""
    names = show_ui(cc)
    names["used"] = used = []
    for use in "drink", "describe":
        names[use] = lambda potion, use=use: used.append(use)
    for place, name in (0, "hand"), (66, "table"):
        names[name] = ccui.ListView.create()
        names[name].setContentSize(cc.Size(30, 64))
        names[name].setPosition(place, 0)
        names["scene"].addChild(names[name])
    for _ in range(4):
        card = ccui.Button.create("row.png")
        card.setScale9Enabled(True)
        card.setContentSize(cc.Size(30, 16))
        names["hand"].pushBackCustomItem(card)
    names["card"], names["potion"] = card, card.clone()
    names["potion"].setPosition(48, 10)
    names["scene"].addChild(names["potion"])
    return names


def show_both(cc, scene, world, **names):
    ui, name_plate = show_ui(cc)["scene"], cc.Node.create()
    ui.addChild(name_plate)
    return {"ui": ui, "name_plate": name_plate, "backdrop": world.scene(), "portrait": scene}


def build_houses(crate, scene, world, **names):
    shaded = world.model("yard/crate.gim", scene)
    shaded.receive_shadow = True
    return {"house": crate, "shaded_house": shaded}


def ignore(*arguments):
    pass


def save_ways(scene, **names):
    """The file from which the example takes them."""
    ways = scene.scene_detour
    ways.add_mesh("old")
    ways.load_config("old", "yard/robot_ways.xml")
    names["crate"].set_detour_attr(names["world"].DETOUR_MODEL_GEOM, 0)
    ways.rebuild("old")
    ways.save("old", os.path.abspath("res/maps/town.nav"))
    ways.remove_mesh("old")
    return {"goal": vector(1, 0, 1)}


def look_aside(camera, vector, **names):
    """As a player does before a cutscene."""
    camera.set_placement(vector(9, 0, 0), vector(1, 0, 0), vector(0, 1, 0))
    return {}


def prepare_recipes(world, scene, **names):
    """Two robots, and somebody who writes the files of a hill."""
    def write_hill(name):
        for suffix in "gim", "mesh", "mtg":
            shutil.copy("res/yard/crate." + suffix, "res/%s.%s" % (name, suffix))
    return {"write_hill": write_hill, "body": world.model("robot/robot.gim", scene),
            "thief": world.model("robot/robot.gim", scene)}


OWN = {
    "characters": lambda **names: {"on_step": ignore},
    "collision": lambda **names: {"start": vector(0, 9, 0), "end": vector(0, -9, 0)},
    "how-do-i": prepare_recipes,
    "layouts": show_ui,
    "lighting": lambda world, scene, **names: {"sun": scene.create_light(world.LIGHT_TYPE_DIRECTION)},
    "marks": lambda **names: {"health": 0.5},
    "models": build_houses,
    "navigation": save_ways,
    "services": lambda **names: {"on_order": ignore},
    "scene-files": lambda **names: {"on_change": ignore},
    "shaders": lambda world, scene, **names: {"pane": world.model("yard/crate.gim", scene)},
    "sound": lambda **names: {"forward": vector(0, 0, 1), "up": vector(0, 1, 0), "on_end": ignore},
    "tracks": look_aside,
    "ui-text": show_ui,
    "voice": lambda **names: {"token": "token", "user_id": "user", "on_state": ignore, "on_texts": ignore},
    "video": show_ui,
    "widgets": show_cards,
    "world2d": show_ui,  # an empty one, for it lies over canvases
    "README": show_both,
}
