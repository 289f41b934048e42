# Edits each kind of file six times in a row while the game runs, and checks that each edit is visible. Also checks that
# destroyed objects free their place immediately.
import array
import struct
import time

import game3d
import playing
import render
from math3d import vector
from playing import look

COLOURS = 0xff0000, 0x00ff00, 0x0000ff, 0xffff00, 0x00ffff, 0xff00ff
PIPELINE = """<Pipeline><CommandQueue><Stage id="own" class="Base">
  <Command command="DrawQuadVP" target="[StageOutput]" technique="common/pipeline/copy.fx::TShader">
    <Textures><Texture sampler="0" source="[StageInput]"/></Textures>
  </Command>
</Stage></CommandQueue></Pipeline>"""
PICTURE = """<FxGroup EndLessPlay="True"><Sprite BlendMode="0" FxLifeSpan="1" Radius="4" Texture="white.tga">
  <ColorFrame ChangeType="0"><Frame Time="0" Value="255,%d,%d,%d"/></ColorFrame></Sprite></FxGroup>"""
ROOM = """<Kivo><Scene><Global><BackgroudColor Color="255,%d,%d,%d"/></Global></Scene></Kivo>"""


def init(argument):
    game3d.load_plugin("world.dll")


def start():
    global world
    import world
    playing.play(scenario())


def read(path):
    with open("res/" + path, "rb") as kept:
        return kept.read()


def write(path, content):
    with open("res/" + path, "wb") as made:
        made.write(content)


def parts(colour):
    return colour >> 16, colour >> 8 & 255, colour & 255


def write_picture(path, colour):
    header = array.array("B", [0, 0, 2] + 9 * [0] + [2, 0, 2, 0, 32, 0x28])  # 2 x 2 pixels with 32 bits, from the top
    write(path, header.tostring() + array.array("I", 4 * [0xff000000 | colour]).tostring())


def write_shader(path, colour):
    """Changes the shaders of both devices so that the result is always this color."""
    for name in path + ".ps", path + "_gl.ps":
        begin = originals.setdefault(name, read(name)).rstrip()[:-1]
        write(name, begin + "    TARGET(0) = float4(%s, 1.0);\n}\n" % ", ".join("%d.0" % (part / 255) for part in parts(colour)))


originals = {}


def enter():
    scene = world.scene()
    scene.background_color, scene.ambient_color = 0xff404040, 0xffffffff
    scene.create_camera(True).set_placement(vector(0, 0, -4), vector(0, 0, 1), vector(0, 1, 0))
    world.set_active_scene(scene)
    return scene


def edit(what, change):
    """Edits a file once for each color, and counts the edits that are visible."""
    seen = []
    for colour in COLOURS:
        change(colour)
        latest = time.time() + 30  # the loader thread needs time to compile
        while True:
            picture = yield look()
            if picture.at(48, 32) == colour or time.time() > latest:
                break
        seen.append(picture.at(48, 32) == colour)
    print "%s: %d of 6 edits show" % (what, sum(seen))


def stages():
    write("common/pipeline/pipeline.xml", PIPELINE)

    def change(colour):
        held.append(render.get_post_process_material("own", 0))  # a material held by a script must not stop the reload
        write_shader("common/pipeline/copy", colour)
        render.reload_post_process()
        for channel in 0, 1:
            render.set_post_process_active("own", True, channel)

    held = []
    render.reload_post_process()
    yield edit("a stage's shader", change)
    for channel in 0, 1:
        render.set_post_process_active("own", False, channel)


def deferred():
    def change(colour):
        write_shader("common/pipeline/deferred_shading", colour)
        render.reload_deferred_shader()

    crate = world.model("yard/crate.gim", scene)
    render.enable_defered_lighting(True)
    yield edit("deferred lighting", change)
    render.enable_defered_lighting(False)
    crate.destroy()


def release_first(make, change):
    """Follows docs/editing.md: releases all objects that use the file, and edits it then."""
    made = []

    def changed(colour):
        change(colour)
        if made:
            made.pop().destroy()
        game3d.clear_garbage()
        made.append(make())
    return made, changed


def models():
    make = lambda: world.model("yard/crate.gim", scene)
    held = make()
    yield look()
    held.destroy()
    made, change = release_first(make, lambda colour: write_shader("common/shader/model", colour))
    yield edit("a model's shader", change)
    made.pop().destroy()
    for name, content in originals.items():
        write(name, content)


def effects():
    """A running effect gets the new shader, and continues."""
    write_picture("white.tga", 0xffffff)
    write("flat.sfx", PICTURE % (255, 255, 255))
    make = lambda: world.sfx("flat.sfx", scene=scene)

    def change(colour):
        write_shader("common/shader/sfx", colour)
        world.reload_sfx_technique()

    living = make()
    yield look()
    yield edit("the effects' shader", change)
    living.destroy()
    for name in "common/shader/sfx.ps", "common/shader/sfx_gl.ps":
        write(name, originals[name])
    world.reload_sfx_technique()
    made, change = release_first(make, lambda colour: write("flat.sfx", PICTURE % parts(colour)))
    yield edit("an effect", change)
    made.pop().destroy()


def textures():
    """Edits the crate's texture, and then the name of the texture in its material."""
    paint = read("yard/crate.mtg")
    write_picture("paint.tga", 0x808080)
    write("yard/crate.mtg", paint.replace("yard/crate.png", "paint.tga"))
    make = lambda: world.model("yard/crate.gim", scene)
    game3d.clear_garbage()
    yield look()
    crate = make()

    def change(colour):
        write_picture("paint.tga", colour)
        render.reload_texture("paint.tga")

    yield edit("a picture", change)
    crate.destroy()

    def choose(colour):
        write_picture("%06x.tga" % colour, colour)
        write("yard/crate.mtg", paint.replace("yard/crate.png", "%06x.tga" % colour))

    made, change = release_first(make, choose)
    yield edit("a model's materials", change)
    made.pop().destroy()


def shapes():
    """Moves the left side of the crate, and renames its sub-mesh."""
    mesh, parts = read("yard/crate.mesh"), read("yard/crate.gim")
    crate, shown, named = None, [], 0
    for number in range(6):
        write("yard/crate.mesh", mesh.replace(struct.pack("<f", -1), struct.pack("<f", -0.4 - 0.1 * number)))
        write("yard/crate.gim", parts.replace('"crate"', '"part%d"' % number))
        if crate:
            crate.destroy()
        game3d.clear_garbage()
        crate = world.model("yard/crate.gim", scene)
        shown.append((yield look()))
        named += crate.get_submesh_name(0) == "part%d" % number
    print "a mesh: %d of 6 edits show" % (1 + sum(a != b for a, b in zip(shown, shown[1:])))
    print "a model: %d of 6 edits show" % named
    crate.destroy()


def rooms():
    def change(colour):
        write("room.scn", ROOM % parts(colour))
        room = world.scene("room.scn")
        room.create_camera(True)
        world.set_active_scene(room)

    yield edit("a scene", change)
    world.set_active_scene(scene)


def torches():
    """Creates as many effects of one kind as a level can have, several times, and also several times within a frame."""
    write("torch.sfx", '<FxGroup EndLessPlay="True"><Dummy FxLifeSpan="1"/></FxGroup>')
    whole = 0
    for visit in range(100):
        hall = world.scene()
        for index in range(600):
            world.sfx("torch.sfx", scene=hall)
        whole += len(hall.get_sfxes()) == 600
        hall.destroy()
        if visit % 3 == 0:
            yield
    print "600 torches are there in %d of 100 visits" % whole

    for redo in range(20):
        row = [world.sfx("torch.sfx", scene=scene) for index in range(300)]
        for torch in row:
            torch.destroy()
    print "and all of a row that is undone and redone:", len(row) == 300


def scenario():
    global scene
    scene = enter()
    for cached in True, False:  # the reloads must work with and without this cache
        render.enable_technique_cache(cached)
        for chapter in stages, effects, deferred:
            yield chapter()
    for chapter in models, textures, shapes, rooms, torches:
        yield chapter()
