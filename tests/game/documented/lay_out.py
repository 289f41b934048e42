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
vertex, = examples("shaders_*.hlsl")
varyings = re.search("(?s)BEGIN_VARYINGS.*END_VARYINGS", vertex).group()
write("shown.vs", vertex)
write("shown.ps", varyings + "\nvoid Shade() { TARGET(0) = float4(IN(uv) * 0.0, 1.0, 1.0); }\n")
for stage in "vs", "ps":
    for suffix, text in shaders.join(os.environ["SUPPORT"] + "/../../assets", os.path.abspath("shown." + stage)):
        write("res/shader/shown%s.%s" % (suffix, stage), text)
write("res/shader/shown.kfx", """matrix4 wvp : WorldViewProjection;
technique TShader { pass { VertexShader = "shown.vs" vs_3_0 main; PixelShader = "shown.ps" ps_3_0 main; } }
""")
