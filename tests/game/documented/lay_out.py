"""Lays out the examples of all pages, and the files that they write."""
import codecs
import glob
import os
import re
import shutil
import subprocess
import sys
import zipfile

sys.path.insert(0, "script")
import exporting
import packing

ROOT = os.path.normpath(os.environ["SUPPORT"] + "/../..")


def write(path, text, mode="wb"):
    if not os.path.isdir(os.path.dirname(path) or "."):
        os.makedirs(os.path.dirname(path))
    with open(path, mode) as made:
        made.write(text)


def read(path):
    with open(path) as text:
        return text.read()


def links(page, ending="md"):
    """The pages to which this one leads."""
    found = re.findall(r"\]\(([\w./-]+\.%s)" % ending, read(page))
    return [os.path.normpath(os.path.join(os.path.dirname(page), link)) for link in found]


def follow(page, met):
    """As somebody reads who clicks on every link as he comes by it."""
    if page not in met and "/reference/" not in page:
        met.append(page)
        for link in links(page):
            follow(link, met)
    return met


CONTINUED = {"live-player": "video", "live-streams": "live-player"}  # as these pages say


def save(page, words, example):
    """Does what the page says: saves the script, or adds it to the end of one in the reader's game, by default to play.py."""
    folder, continued = "games/" + page, "games/" + CONTINUED.get(page, "first-game")
    if not os.path.isdir(folder) and os.path.isdir(continued):
        shutil.copytree(continued, folder)
    script = re.search(r"`(?:script/)?(\w+[.]py)`", words)
    write("%s/%s" % (folder, script.group(1) if script else "play.py"), example, "wb" if "ave this as" in words else "ab")


listed = [page for page in links(ROOT + "/docs/README.md") if "/reference/" not in page]
clicked = follow(ROOT + "/README.md", [])
assert set(listed) <= set(clicked), "No link leads to " + str(set(listed) - set(clicked))
shown, taken = [link for page in listed for link in links(page, "[jp][pn]g")], glob.glob(ROOT + "/docs/pictures/*.[jp][pn]g")
assert sorted(shown) == sorted(taken), "Missing, or shown by no page: " + str(set(shown) ^ set(taken))


def name_of(page):
    return "uikit" if "/uikit/" in page else os.path.basename(page)[:-3]


for page in listed:
    text = read(page)
    for example in re.finditer(r"(?ms)^```(\w+)\n(.*?)^```", text):
        language, lines = example.groups()
        words = text[:example.start()].strip().split("\n\n")[-1]
        name = "examples/%s_%03d.%s" % (name_of(page), text.count("\n", 0, example.start()) + 2, language)
        write(name, lines)
        if language == "python":
            save(name_of(page), words, lines)
            if name_of(page) not in ("first-game", "network", "your-land"):
                save("everything", words, lines)
            # Recipes that many readers want to have in one game
            popular = "def (walk|follow|click|on_mouse_msg|begin|go_to|save_game|open_door)[(]"
            if re.search(popular, lines) and "how-do-i" in page:
                save("together", words, lines)
        # A file's name stands in its first line, or in the words before it.
        file = re.match(r".*(?://|<!--) ([\w/]+\.(?:kfx|[vp]s|xml|sfx|scn|mtl|fev|txg|plist))\b", lines) \
            or re.match(r"(?s).*`([\w/]+\.%s)`" % language, words)
        if file and language in ("kfx", "hlsl", "xml", "json", "spr"):
            file = file.group(1)
            folder = "shaders/" if language == "hlsl" else "res/shader/" if language == "kfx" and "/" not in file else "res/"
            write(folder + file, (codecs.BOM_UTF8 if "shader" in folder + file else "") + lines)  # as editors on Windows do

writes_track, = [text for text in map(read, glob.glob("examples/tracks_*.python")) if "KTRK" in text]
exec writes_track  # scene files have it, too

os.rename("games/your-land/land.py", "script/land.py")


def examples(pattern):
    return [read(path).replace("example.org", "127.0.0.1:9") for path in sorted(glob.glob("examples/" + pattern))]


# The models that a reader converts
exporting.export("games/your-models/knight.glb")
exporting.export_truck("games/your-models/truck.glb")
exporting.export_gate("games/your-models/gate.glb")
for command in examples("your-models_*.sh") + ["python3 gltf.py gate.glb ~/firstgame/res/gate"]:
    subprocess.check_call(command.replace("~/firstgame", os.getcwd()), shell=True, cwd="games/your-models")

# kivo.xml, and archives where the loaders look for them
systems, loaders = examples("settings_*.xml")
systems = systems.replace('<folder root="%WORK_DIR%/res"/>', loaders)
others = "".join(examples("sandbox-and-replay_*.xml") + examples("voice_*.xml"))
write("kivo.xml", re.sub("(?s)<filesystems>.*</filesystems>", lambda _: systems + others, read("kivo.xml")))
write("data.kpk", packing.archive("ui\\main.xml", "<from_kpk/>"))
town = zipfile.ZipFile("res/maps/town.zip", "w")
for name, text in ("a.txt", "from zip"), ("empty.txt", ""), ("twice.txt", "first"), ("twice.txt", "second"):
    town.writestr(name, text)
town.close()

# Beside the vertex stage of the page a pixel stage with the same varyings
varyings = re.search("(?s)BEGIN_VARYINGS.*END_VARYINGS", read("shaders/plain.vs")).group()
write("shaders/plain.ps", varyings + "\nvoid Shade() { TARGET(0) = float4(IN(uv) * 0.0, 1.0, 1.0); }\n")
# A stage that places a mesh's vertices itself, by the matrix that its effect gets with the shared functions
write("shaders/posed.ps", read("shaders/plain.ps"))
write("shaders/posed.vs", """BEGIN_INPUTS
#include "mesh_inputs.inc"
END_INPUTS
%s
#include "mesh.inc"
void Shade()
{
    SetPosition(mul(float4(Skin(float4(IN(position), 1.0)), 1.0), wvp));
    OUT(uv) = float2(0.0, 0.0);
}
""" % varyings)
write("res/shader/plain.kfx", """matrix4 wvp : WorldViewProjection;
technique TShader { pass { VertexShader = "plain.vs" vs_3_0 main; PixelShader = "plain.ps" ps_3_0 main; } }
""")
write("res/shader/posed.kfx", """#include "../common/shader/lib/mesh.kfx"
technique TShader { pass { VertexShader = "posed.vs" vs_3_0 main; PixelShader = "posed.ps" ps_3_0 main; } }
""")

# The page's command makes them, and leaves alone what it has not made
os.symlink(".", "mygame")


def type_in(command):
    """What it complains of."""
    environment = dict(os.environ, HOME=os.getcwd(), KIVO_PYTHON27=os.environ["PYTHON27"].split("/bin/")[0])
    shell = subprocess.Popen(command, shell=True, cwd=ROOT, env=environment, stderr=subprocess.PIPE)
    return shell.communicate()[1]


command, = examples("shaders_*.sh")
mistaken = command.replace("mygame/shaders", "mygame/res/shader")
for typed, problem in (command, ""), (command, ""), (mistaken, "already exists"):
    said = type_in(typed)
    assert problem in said and bool(problem) == bool(said), said

# The same shape in several valid glTF files
convert, meshes = "python3 {0}/games/your-models/gltf.py {0}/wedge.glb {0}/wedge".format(os.getcwd()), set()
for options in exporting.SAME_WEDGES:
    exporting.export_wedge("wedge.glb", **options)
    assert not type_in(convert), options
    meshes.add(read("wedge.mesh"))
    assert len(meshes) == 1, options
exporting.export_wedge("wedge.glb", 5, range(30000), [(i, i * i % 7, i * i % 11) for i in range(30000)])
assert not type_in(convert)  # without normals, although 30,000 flat triangles have too many vertices
for material, expected in exporting.MATERIALS:
    exporting.export_wedge("wedge.glb", material=material)
    assert not type_in(convert) and expected in read("wedge.mtg"), (material, read("wedge.mtg"))
assert len(glob.glob("image_*.png")) == 1  # all of them share it
write("wedge.glb", '{"asset": {"version": "1.0"}, "nodes": {}}')
assert "glTF 1.0 file. Convert" in type_in(convert)

# Every state of the page with each of its values, in an effect that compiles only if all exist; and every word
page = read(ROOT + "/docs/shaders.md")
rows = [[re.findall("`([^`]+)`", cell) for cell in row] for row in re.findall(r"(?m)^\| (`.*) \| (.*) \|$", page)]
states = ["%s = %s;" % (name, value) for cells in rows for name in cells[0] for value in cells[1]
          if name.startswith(("RS_", "Sampler"))]
assert len(states) > 40, states
write("res/shader/states.kfx", read("res/shader/plain.kfx").replace("pass {", "pass { " + " ".join(states)))
header = read(ROOT + "/engine/render/effect/IShaderSemantics.h")
words = re.search("(?s)## Parameters that the engine sets.*?\n## ", page).group()
for word in re.findall(r"(?m)^\| (`.*) \| ", words):
    for name in re.findall("`([^`]+)`", word):
        assert "X(%s, " % name in header, name
