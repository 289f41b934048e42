"""Exports the sample's hero as 3D editors do: as a .glb file with a skeleton, animations, and a texture."""
import json
from struct import calcsize, pack, unpack_from

CENTIMETER = 0.01  # scale of the skeleton, as in most FBX files
SIGNS = (("translation", (-1, 1, 1)), ("rotation", (1, -1, -1, 1)), ("scale", (1, 1, 1)))  # x points the other way


class Reader(object):
    def __init__(self, path, position):
        with open(path, "rb") as file:
            self.data = file.read()
        self.position = position

    def rows(self, form, count):
        start, size = self.position, calcsize("<" + form)
        self.position += size * count
        return [unpack_from("<" + form, self.data, start + size * i) for i in range(count)]

    def number(self, form):
        return self.rows(form, 1)[0][0]

    def names(self, count):
        return [name.rstrip("\0") for name, in self.rows("32s", count)]


class Gltf(object):
    def __init__(self):
        self.chunks = []
        self.items = {"asset": {"version": "2.0"}, "accessors": [], "bufferViews": [], "animations": []}

    def add_bytes(self, data):
        self.items["bufferViews"].append({"buffer": 0, "byteOffset": sum(map(len, self.chunks)), "byteLength": len(data)})
        self.chunks.append(data)
        return len(self.chunks) - 1

    def add_rows(self, form, rows):
        view, length = self.add_bytes("".join(pack("<" + form, *row) for row in rows)), len(rows[0])
        self.items["accessors"].append({
            "bufferView": view, "count": len(rows), "componentType": {"B": 5121, "H": 5123, "f": 5126}[form[-1]],
            "type": {1: "SCALAR", 16: "MAT4"}.get(length, "VEC%d" % length)})
        return len(self.items["accessors"]) - 1

    def save(self, path):
        data = "".join(self.chunks)
        self.items["buffers"] = [{"byteLength": len(data)}]
        text = json.dumps(self.items)
        text += " " * (-len(text) % 4)
        with open(path, "wb") as file:
            file.write(pack("<4s3I4s", "glTF", 2, 28 + len(text) + len(data), len(text), "JSON") + text)
            file.write(pack("<I4s", len(data), "BIN") + data)


def add_hero(gltf):
    """Returns the names of the bones, which are the first nodes. In the hero's mesh, no bone is turned."""
    mesh = Reader("res/hero/hero.mesh", 12)
    count = mesh.number("H")
    parents, names = [parent for parent, in mesh.rows("B", count)], mesh.names(count)
    mesh.position += 1
    places = [(-row[12], row[13], row[14]) for row in mesh.rows("16f", count)] + [(0, 0, 0)]
    mesh.position += 5
    vertices, triangles = mesh.rows("2I2B", 1)[0][:2]
    mesh.position += 10
    points, normals = [[(-x, y, z) for x, y, z in mesh.rows("3f", vertices)] for _ in range(2)]
    mesh.position += 2 + 12 * vertices  # tangents
    corners = [(i,) for a, b, c in mesh.rows("3H", triangles) for i in (a, c, b)]
    uvs = mesh.rows("2f", vertices)
    bones = [[bone % 255 for bone in row] for row in mesh.rows("4B", vertices)]
    attributes = {"POSITION": gltf.add_rows("3f", points), "NORMAL": gltf.add_rows("3f", normals),
                  "TEXCOORD_0": gltf.add_rows("2f", uvs), "JOINTS_0": gltf.add_rows("4B", bones),
                  "WEIGHTS_0": gltf.add_rows("4f", mesh.rows("4f", vertices))}
    inverses = [[number / CENTIMETER for number in (1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -x, -y, -z, CENTIMETER)]
                for x, y, z in places[:count]]
    nodes = [{"name": name, "children": [child for child in range(count) if parents[child] == bone],
              "translation": [(a - b) / CENTIMETER for a, b in zip(places[bone], places[min(parents[bone], count)])]}
             for bone, name in enumerate(names)]
    with open("res/camp/dyes.dds", "rb") as image:
        gltf.items["images"] = [{"bufferView": gltf.add_bytes(image.read())}]
    gltf.items.update(
        scenes=[{"nodes": [count, count + 1]}],
        nodes=nodes + [{"mesh": 0, "skin": 0}, {"name": "armature", "scale": 3 * [CENTIMETER], "children": [0]}],
        skins=[{"joints": range(count), "inverseBindMatrices": gltf.add_rows("16f", inverses)}],
        meshes=[{"primitives": [{"material": 0, "indices": gltf.add_rows("H", corners), "attributes": attributes}]}],
        materials=[{"pbrMetallicRoughness": {"baseColorTexture": {"index": 0}}}], textures=[{"source": 0}])
    return names


def add_animations(gltf, names):
    file = Reader("res/hero/hero.gis", 8)
    count = file.number("H")
    file.position += 8
    for _ in range(count):
        animation = {"name": file.names(2)[0], "samplers": [], "channels": []}
        moved = file.names(file.number("H"))
        file.position += 14
        times = [(time / 1000,) for time, in file.rows("f", file.number("H"))]
        keys = gltf.add_rows("f", times)
        for bone in moved:
            flags, = file.rows("4B", 1)
            for flag, (path, signs) in zip(flags, SIGNS):
                form = "%df" % len(signs)
                rows = file.rows(form, len(times)) if flag else file.rows(form, 1) * len(times)
                size = CENTIMETER if path == "translation" else 1
                rows = [[sign * number / size for sign, number in zip(signs, row)] for row in rows]
                animation["channels"].append({"sampler": len(animation["samplers"]),
                                              "target": {"node": names.index(bone), "path": path}})
                animation["samplers"].append({"input": keys, "output": gltf.add_rows(form, rows)})
        file.position += 1
        gltf.items["animations"].append(animation)


def export(path):
    gltf = Gltf()
    add_animations(gltf, add_hero(gltf))
    gltf.save(path)


def export_truck(path):
    """The hero without animations, as a truck of frosted glass. Its door is the hero's head. Two bones have long names."""
    gltf = Gltf()
    names = add_hero(gltf)
    gltf.items["nodes"][names.index("head")]["name"] = "door"
    for side, node in zip("LR", gltf.items["nodes"]):
        node["name"] = u"\u044f" * 20 + side
    gltf.items["materials"][0]["extensions"] = {"KHR_materials_transmission": {"transmissionFactor": 1}}
    gltf.items["materials"][0]["pbrMetallicRoughness"]["roughnessFactor"] = 0.5
    gltf.save(path)


CORNERS = ((0, 0, 0), (1, 0, 0), (1, 1, 0), (1, 1, 1))


def export_wedge(path, mode=4, order=(0, 1, 2, 1, 3, 2), corners=CORNERS, replaced=(), index="B", inverses=True, normals=(),
                 material={}):
    """Two triangles at a right angle, with a bone. A sparse accessor replaces some of their corners, and without corners it has no
    other values."""
    gltf = Gltf()
    points = gltf.add_rows("3f", corners or CORNERS)
    if not corners:
        del gltf.items["accessors"][points]["bufferView"]
    if replaced:
        indices, values = gltf.add_rows(index, [(i,) for i in replaced]), gltf.add_rows("3f", [CORNERS[i] for i in replaced])
        gltf.items["accessors"][points]["sparse"] = {
            "count": len(replaced), "indices": gltf.items["accessors"][indices], "values": gltf.items["accessors"][values]}
    count = gltf.items["accessors"][points]["count"]
    attributes = {"POSITION": points, "JOINTS_0": gltf.add_rows("4B", [(0, 0, 0, 0)] * count),
                  "WEIGHTS_0": gltf.add_rows("4f", [(1, 0, 0, 0)] * count)}
    if normals:
        attributes["NORMAL"] = gltf.add_rows("3f", normals)
    skin = {"joints": [0]}
    if inverses:
        skin["inverseBindMatrices"] = gltf.add_rows("16f", [(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1)])
    gltf.items.update(
        nodes=[{"translation": (0, 2, 0)}, {"mesh": 0, "skin": 0}], skins=[skin], materials=[material],
        images=[{"bufferView": gltf.add_bytes("image")}], textures=[{"source": 0}],
        meshes=[{"primitives": [{"mode": mode, "indices": gltf.add_rows("H", [(i,) for i in order]), "attributes": attributes}]}])
    gltf.save(path)


SAME_WEDGES = (
    {"corners": [CORNERS[i] for i in (0, 1, 1, 2, 2, 3)], "order": (0, 2, 4, 1, 5, 3), "normals": [(0, 0, 1), (-1, 0, 0)] * 3},
    {},
    {"mode": 5, "order": (0, 1, 2, 3)},
    {"mode": 6, "order": (2, 0, 1, 3)},
    {"corners": CORNERS[:2] + CORNERS[:2], "replaced": (2, 3)},
    {"corners": (), "replaced": (1, 2, 3), "index": "H"},
    {"inverses": False},
)

def export_gate(path):
    """Two wings, and two bones of a skeleton. For each, an animation holds it one unit above its place."""
    gltf = Gltf()
    points, keys, raised = [gltf.add_rows(*rows) for rows in (("3f", CORNERS), ("f", [(0,), (1,)]), ("3f", [(0, 1, 0)] * 2))]
    gltf.items.update(
        nodes=[{"name": "left", "mesh": 0}, {"name": "right", "mesh": 0}, {"name": "arm"}, {"name": "head"}],
        skins=[{"joints": (2, 3)}],
        meshes=[{"primitives": [{"mode": 5, "attributes": {"POSITION": points}}]}],
        animations=[{"name": name, "samplers": [{"input": keys, "output": raised}],
                     "channels": [{"sampler": 0, "target": {"node": node, "path": "translation"}}]}
                    for node, name in enumerate(("lift left", "lift right", "lift arm", "lift head"))])
    gltf.save(path)


TEXTURED = {"baseColorTexture": {"index": 0}}
MATERIALS = (  # and what the material file must contain
    ({"emissiveFactor": (0.2, 0.2, 0.2)}, '<EmissiveMtl Value="0.200000,0.200000,0.200000,0"/>'),
    ({"pbrMetallicRoughness": {"roughnessFactor": 0.5}}, '<SpecularPower Value="30.000000"/><SpecularMtl Value="0.150000,'),
    ({"pbrMetallicRoughness": {"roughnessFactor": 0}}, '<SpecularPower Value="244.'),  # smaller highlights flicker
    ({"extensions": {"KHR_materials_transmission": {"transmissionFactor": 1}}, "pbrMetallicRoughness": {
        "baseColorFactor": (0.5, 1, 0.5, 1)}}, '<DiffuseMtl Value="0.000000,0.732043,0.000000,0.200000"/>'),
    ({"extensions": {"KHR_materials_unlit": {}}}, '<EmissiveMtl Value="1.000000,1.000000,1.000000,0"/>'),
    ({"extensions": {"KHR_materials_unlit": {}}, "pbrMetallicRoughness": TEXTURED}, 'TechName="&lt;ModelNormalTech>::TNoShader"/>'),
    ({"extensions": {"KHR_materials_unlit": {}}, "pbrMetallicRoughness": dict(TEXTURED, baseColorFactor=(1, 0, 0, 0.5))},
     '<DiffuseMtl Value="1.000000,0.000000,0.000000,0.500000"/>'),
)
