"""Settings, archives and shaders from the pages' examples: the whole client runs with them."""
import glob
import os
import re
import sys
import zipfile

sys.path[:0] = ["script", os.environ["SUPPORT"] + "/../../assets/tools"]
import packing
import shaders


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
town.writestr("a.txt", "from zip")
town.close()

# The vertex stage of the page, and a pixel stage with the same varyings
stages = examples("shaders_*.hlsl")
vertex, = [text for text in stages if not text.startswith("// ")]
varyings = re.search("(?s)BEGIN_VARYINGS.*END_VARYINGS", vertex).group()
parts = {"shown.vs": vertex, "shown.ps": varyings + "\nvoid Shade() { TARGET(0) = float4(IN(uv) * 0.0, 1.0, 1.0); }\n"}
for text in stages + examples("*.kfx"):  # the others begin with their names
    if text.startswith("// "):
        parts[text[3:].split("\n")[0]] = text
for name, text in parts.items():
    stem, stage = os.path.splitext(name)
    if stage == ".kfx":
        write("res/" + name if "/" in name else "res/shader/" + name, text)
        continue
    write(name, text)
    for suffix, made in shaders.join(os.environ["SUPPORT"] + "/../../assets", os.path.abspath(name)):
        write("res/shader/%s%s%s" % (stem, suffix, stage), made)
write("res/shader/shown.kfx", """matrix4 wvp : WorldViewProjection;
technique TShader { pass { VertexShader = "shown.vs" vs_3_0 main; PixelShader = "shown.ps" ps_3_0 main; } }
""")

# Every state of the page with each of its values, in an effect that compiles only if all exist; and every word
page = open(os.environ["SUPPORT"] + "/../../docs/shaders.md").read()
rows = [[re.findall("`([^`]+)`", cell) for cell in row] for row in re.findall(r"(?m)^\| (`.*) \| (.*) \|$", page)]
states = ["%s = %s;" % (name, value) for cells in rows for name in cells[0] for value in cells[1]
          if name.startswith(("RS_", "Sampler"))]
assert len(states) > 40, states
write("res/shader/states.kfx", open("res/shader/shown.kfx").read().replace("pass {", "pass { " + " ".join(states)))
header = open(os.environ["SUPPORT"] + "/../../engine/render/material/IShaderSemantics.h").read()
words = re.search("(?s)## Words and states.*?States stand", page).group()
for word in re.findall(r"(?m)^\| (`.*) \| ", words):
    for name in re.findall("`([^`]+)`", word):
        assert "X(%s, " % name in header, name
