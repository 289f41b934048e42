"""Settings, archives and shaders from the pages' examples: the whole client runs with them."""
import codecs
import glob
import os
import re
import subprocess
import sys
import zipfile

sys.path.insert(0, "script")
import packing


def examples(pattern):
    return [open(path).read().replace("example.org", "127.0.0.1:9") for path in sorted(glob.glob("examples/" + pattern))]


def write(path, text, mode="wb"):
    with open(path, mode) as made:
        made.write(text)


# kivo.xml, and archives where the loaders look for them
systems, loaders = examples("settings_*.xml")
systems = systems.replace('<folder root="%WORK_DIR%/res"/>', loaders)
others = "".join(examples("sandbox-and-replay_*.xml") + examples("voice_*.xml"))
write("kivo.xml", re.sub("(?s)<filesystems>.*</filesystems>", lambda _: systems + others, open("kivo.xml").read()))
write("data.kpk", packing.archive("ui\\main.xml", "<from_kpk/>"))
town = zipfile.ZipFile("res/maps/town.zip", "w")
for name, text in ("a.txt", "from zip"), ("empty.txt", ""), ("twice.txt", "first"), ("twice.txt", "second"):
    town.writestr(name, text)
town.close()

# The vertex stage of the page, and a pixel stage with the same varyings
stages = examples("*.hlsl")
vertex, = [text for text in stages if not text.startswith("// ")]
varyings = re.search("(?s)BEGIN_VARYINGS.*END_VARYINGS", vertex).group()
parts = {"shown.vs": vertex, "shown.ps": varyings + "\nvoid Shade() { TARGET(0) = float4(IN(uv) * 0.0, 1.0, 1.0); }\n"}
# A stage that places a mesh's vertices itself, by the matrix that its effect gets with the shared functions
parts["posed.ps"] = parts["shown.ps"]
parts["posed.vs"] = """BEGIN_INPUTS
#include "mesh_inputs.inc"
END_INPUTS
%s
#include "mesh.inc"
void Shade()
{
    SetPosition(mul(float4(Skin(float4(IN(position), 1.0)), 1.0), wvp));
    OUT(uv) = float2(0.0, 0.0);
}
""" % varyings
for text in stages + examples("*.kfx"):  # the others begin with their names
    if text.startswith("// "):
        parts[text[3:].split("\n")[0]] = text
os.mkdir("shaders")
for name, text in parts.items():
    folder = "shaders/" if not name.endswith(".kfx") else "res/" if "/" in name else "res/shader/"
    write(folder + name, codecs.BOM_UTF8 + text)  # as editors on Windows do
write("res/shader/shown.kfx", """matrix4 wvp : WorldViewProjection;
technique TShader { pass { VertexShader = "shown.vs" vs_3_0 main; PixelShader = "shown.ps" ps_3_0 main; } }
""")
write("res/shader/posed.kfx", """#include "../common/shader/lib/mesh.kfx"
technique TShader { pass { VertexShader = "posed.vs" vs_3_0 main; PixelShader = "posed.ps" ps_3_0 main; } }
""")

# The page's command makes them, and leaves alone what it has not made
os.symlink(".", "mygame")


def type_in(command):
    """What it complains of."""
    environment = dict(os.environ, HOME=os.getcwd(), KIVO_PYTHON27=os.environ["PYTHON27"].split("/bin/")[0])
    folder = os.environ["SUPPORT"] + "/../.."
    shell = subprocess.Popen(command, shell=True, cwd=folder, env=environment, stderr=subprocess.PIPE)
    return shell.communicate()[1]


command, = examples("shaders_*.sh")
mistaken = command.replace("mygame/shaders", "mygame/res/shader")
for typed, complaint in (command, ""), (command, ""), (mistaken, "is in the way"):
    said = type_in(typed)
    assert complaint in said and bool(complaint) == bool(said), said

# Every state of the page with each of its values, in an effect that compiles only if all exist; and every word
page = open(os.environ["SUPPORT"] + "/../../docs/shaders.md").read()
rows = [[re.findall("`([^`]+)`", cell) for cell in row] for row in re.findall(r"(?m)^\| (`.*) \| (.*) \|$", page)]
states = ["%s = %s;" % (name, value) for cells in rows for name in cells[0] for value in cells[1]
          if name.startswith(("RS_", "Sampler"))]
assert len(states) > 40, states
write("res/shader/states.kfx", open("res/shader/shown.kfx").read().replace("pass {", "pass { " + " ".join(states)))
header = open(os.environ["SUPPORT"] + "/../../engine/render/effect/IShaderSemantics.h").read()
words = re.search("(?s)## Words and states.*?States stand", page).group()
for word in re.findall(r"(?m)^\| (`.*) \| ", words):
    for name in re.findall("`([^`]+)`", word):
        assert "X(%s, " % name in header, name
