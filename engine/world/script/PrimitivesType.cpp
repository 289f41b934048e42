// world.primitives

#include "engine/device/KivoDevice.h"
#include "engine/device/VertexColor.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/script/As.h"
#include "engine/script/Mistakes.h"
#include "engine/scriptmodules/RenderValues.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/shapes/IPrimObject.h"

namespace kivo::world {

using namespace python;
using math3d::Vector3;
using render::PrimitiveKind;

namespace {

// Shared by PyKind, RaiseDestroyed and the repr, so that they report a destroyed object with the
// same text.
constexpr char kViolation[] = "Access violation to primitives!";

// The wrapper holds only settings for new vertices. The vertices themselves go straight into the
// native object's buffer and are not kept here.
struct PyPrimitives : PyKind<PyPrimitives, IPrimObject, PyVisibleObject, kViolation> {
    // Bind calls this, so running the initializer again turns pixel coordinates off, while a color
    // set before stays.
    void OnAttach() override { isTransformed = false; }
    // Hides the version in PyKind, which raises a RuntimeError. Here methods raise a TypeError,
    // and other uses, such as attributes, an AttributeError.
    void RaiseDestroyed(Use use) const {
        Raise(use == Use::Method ? PyExc_TypeError : PyExc_AttributeError, kViolation);
    }

    uint32_t color = 0;         // for vertices without a color
    bool isTransformed = false; // new vertices are in pixels of the window
};

void Create(PyPrimitives &self, PyObject *place, Opt<uint8_t>) {
    RequireWorld();
    // Lives until the end of the function, so it also spans Bind, which destroys the previous
    // object if the initializer runs a second time.
    GraphOperation operation;
    IPrimObject *object = PyScene::Require(place).CreatePrimObject(PrimitiveKind::PointList, 0, true);
    // Raises before Bind, so a wrapper that is initialized again without success still has its
    // earlier object.
    if (!object) Raise(PyExc_RuntimeError, "The primitives could not be made!");
    self.Bind(*object);
}

// For vertices with a texture, if the script has set no color. The texture is multiplied with it.
constexpr uint32_t kTextureColor = 0xffffffff;

// --- Reading vertices. None of this runs script code, so the lists do not change meanwhile

struct Vertex {
    Vector3 position;
    uint32_t color = 0;
    float u = 0, v = 0;
};

// An exact float is read directly. Other values, such as ints, go through the general conversion.
float ReadNumber(PyObject *value) {
    return PyFloat_CheckExact(value) ? float(PyFloat_AS_DOUBLE(value)) : ReadValue<float>(value);
}
// Keeps the low 32 bits of a larger number: 0x1ff102030 becomes 0xff102030.
uint32_t ReadColor(PyObject *value) { return uint32_t(ReadValue<uint64_t>(value)); }

// Reads a vector, or a tuple of a position, an optional color, and optional texture coordinates u and v. Returns
// whether it has texture coordinates. `shared` is the color of the whole primitive, or null.
bool ReadVertex(PyObject *value, PyObject *shared, Vertex &out) {
    const bool isTuple = PyTuple_Check(value);
    if (!isTuple && !As<Vector3>(value)) Raise(PyExc_TypeError, "The item must be a tuple or math3d.vector!");
    // A bare vector is treated like a tuple of one item, so the code below handles both forms.
    std::span<PyObject *const> rest{&value, 1};
    if (isTuple) rest = {&PyTuple_GET_ITEM(value, 0), size_t(PyTuple_GET_SIZE(value))};

    // An exact float cannot be a vector, so it skips the lookup. An empty tuple also takes the
    // other branch, where the size check raises.
    if (const Vector3 *vector = rest.empty() || PyFloat_CheckExact(rest[0]) ? nullptr : As<Vector3>(rest[0])) {
        out.position = *vector;
        rest = rest.subspan(1);
    } else {
        // Exactly three items are enough: x, y and z without a color.
        if (rest.size() < 3) Raise(PyExc_TypeError, "The items count must greater than 3!");
        out.position = {ReadNumber(rest[0]), ReadNumber(rest[1]), ReadNumber(rest[2])};
        rest = rest.subspan(3);
    }
    // Too many items raise no exception. With x, y, z and four more values, the vertex becomes the
    // origin with color 0, which also replaces the usual color, and counts as untextured.
    if (rest.size() > 3) return out = {}, false;
    // Zero to three items are left here. An odd count begins with a color: one is a color, three
    // are color, u, v. Two are u, v alone, so the shared color applies. With neither color, the
    // one that the caller put into the vertex stays.
    PyObject *color = rest.size() % 2 ? rest[0] : shared;
    if (color) out.color = ReadColor(color);
    if (rest.size() < 2) return false;
    // Applies only if neither the vertex nor its primitive gave a color. A color of 0 that the
    // script wrote there stays 0, because the pointer is not null.
    if (!color && !out.color) out.color = kTextureColor;
    // Counted from the end, so the same lines work with and without a color in front.
    out.u = ReadNumber(rest[rest.size() - 2]);
    out.v = ReadNumber(rest.back());
    return true;
}

struct Shape {
    void Add(PyObject *value, PyObject *shared, uint32_t usualColor) {
        // ReadVertex overwrites the usual color only if it finds another one.
        const bool hasUV = ReadVertex(value, shared, vertices.emplace_back(Vertex{.color = usualColor}));
        // If only the first vertex has texture coordinates, the others get 0, 0. If the first has
        // none, those of later vertices are dropped when written.
        if (vertices.size() == 1) isTextured = hasUV;
    }

    std::vector<Vertex> vertices;
    bool isTextured = false; // the first vertex decides for all
};

// `corners` is 0 for a list of vertices. Otherwise, it is the number of vertices with which each item begins.
Shape ReadShape(PyObject *list, int corners, uint32_t usualColor) {
    if (!PyList_Check(list)) Raise(PyExc_TypeError, "The value must be a list!");
    Shape shape;
    // Room for all vertices at once: a list of 10 quads reserves 40, and with 0 corners each item
    // is one vertex.
    shape.vertices.reserve(size_t(PyList_GET_SIZE(list)) * std::max(corners, 1));
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(list); ++i) {
        PyObject *item = PyList_GET_ITEM(list, i);
        if (corners == 0) {
            shape.Add(item, nullptr, usualColor);
            continue;
        }
        if (!PyTuple_Check(item)) Raise(PyExc_TypeError, "The item must be a tuple!");
        if (PyTuple_GET_SIZE(item) < corners) Raise(PyExc_TypeError, "The vert count is not correct!");
        // The item after the corners is the color of the whole primitive: index 3 in (vertex,
        // vertex, vertex, color). Items after it are ignored.
        PyObject *shared = PyTuple_GET_SIZE(item) > corners ? PyTuple_GET_ITEM(item, corners) : nullptr;
        for (int corner = 0; corner < corners; ++corner) shape.Add(PyTuple_GET_ITEM(item, corner), shared, usualColor);
    }
    return shape;
}

// --- Writing vertices

// Keeps the buffers if the shape differs from the last one only in its vertices.
bool MakeRoom(IPrimObject &object, PrimitiveKind kind, uint32_t format, int32_t vertexCount) {
    // The index count stands for the number of vertices here, as it does in the warning of
    // SetVertex.
    if (object.GetPrimitiveType() == kind && object.GetVertexFormat() == format &&
        object.GetIndexCount() == vertexCount)
        return true;
    object.SetPrimitiveType(kind);
    object.SetStreamCount(1);
    object.SetVertexFormat(format);
    return object.Init(-1, vertexCount, false);
}

// Offset for a shape in pixels. If the device has the centers of pixels at whole numbers, it is half a pixel up and to
// the left.
Vector3 GetPixelShift() {
    // With the offset, pixel position (10, 20) is written as (9.5, 19.5).
    const float shift = device::KivoDevice::Current()->GetCaps().halfPixelOffset ? 0.5f : 0;
    return {-shift, -shift, 0};
}

// The order of the values must match the format that CreateShape builds from the same two flags.
// `out` needs room for all vertices in that layout, since nothing here checks its size.
template <bool isTransformed, bool isTextured>
void Write(std::span<const Vertex> vertices, std::byte *out) {
    const bool swapsColors = device::DoVertexColorsBeginWithRed();
    const Vector3 shift = isTransformed ? GetPixelShift() : Vector3{};
    const auto put = [&](const auto &value) {
        // Writes at the old position and moves `out` on by the size of the value. The type of the
        // argument thus decides the layout, so 1.f must stay a float.
        std::memcpy(std::exchange(out, out + sizeof value), &value, sizeof value);
    };
    for (const Vertex &vertex : vertices) {
        put(vertex.position + shift);
        if (isTransformed) put(1.f);
        // Scripts give 0xAARRGGBB. If the device wants red first, 0xff112233 is written as
        // 0xff332211.
        put(swapsColors ? math3d::SwapRedAndBlue(vertex.color) : vertex.color);
        if (isTextured) put(vertex.u), put(vertex.v);
    }
}

template <PrimitiveKind kind, int corners>
void CreateShape(Self<PyPrimitives> self, PyObject *list) {
    using namespace render;
    const utils::ScopedMemMonitor monitor("Create primitives object");
    // Reads the whole list before the object is touched, so a bad item raises and leaves the
    // earlier shape as it was.
    const Shape shape = ReadShape(list, corners, self.Held().color);
    const bool isTransformed = self.Held().isTransformed;
    const uint32_t format =
        (isTransformed ? MaskPositionT : MaskPosition) | MaskColor | (shape.isTextured ? MaskTexCoord : 0u);
    // An empty list changes nothing: the earlier shape stays.
    if (shape.vertices.empty()) return;
    // A failure is only a warning to the script's author, and the call returns normally. 16384
    // quads have 65536 vertices.
    if (!MakeRoom(*self, kind, format, int32_t(shape.vertices.size()))) {
        const bool isQuads = kind == PrimitiveKind::QuadList;
        return WarnAuthor("the shape is empty: %zu vertices are too many%s", shape.vertices.size(),
                          isQuads ? " (at most 16384 quads)" : "");
    }

    // Turns the two run-time flags into template arguments. Pixels without a texture are [1][0],
    // which is Write<true, false>.
    constexpr decltype(&Write<false, false>) kWriters[2][2] = {{Write<false, false>, Write<false, true>},
                                                               {Write<true, false>, Write<true, true>}};
    kWriters[isTransformed][shape.isTextured](shape.vertices, static_cast<std::byte *>(self->LockVertices()));
    self->CommitVerticesLater();
}

// Ignores values that are not part of the shape's format.
void SetVertex(Self<PyPrimitives> self, Arguments arguments) {
    // Starts with the color from set_color, which four arguments leave in place.
    uint32_t index = 0, color = self.Held().color;
    float x = 0, y = 0, z = 0, u = 0, v = 0;
    switch (arguments.Count()) {
    case 4:
    case 5:
        arguments.Parse("Ifff|I", &index, &x, &y, &z, &color);
        break;
    case 6:
        arguments.Parse("Ifffff", &index, &x, &y, &z, &u, &v);
        // The same rule as in ReadVertex: white replaces an unset color, but with seven arguments
        // a color of 0 is kept.
        if (!color) color = kTextureColor;
        break;
    case 7:
        arguments.Parse("IfffIff", &index, &x, &y, &z, &color, &u, &v);
        break;
    default:
        Raise(PyExc_TypeError, "The vert count is not correct!");
    }
    if (!self->GetVertexData(int32_t(index)))
        return WarnAuthor("vertex %u not found: the shape has %d", index, self->GetIndexCount());
    // Asks the shape itself, not the wrapper's isTransformed, which the script may have changed
    // since for the next shape.
    const bool isTransformed = self->GetVertexFormat() & render::MaskPositionT;
    const Vector3 position = Vector3{x, y, z} + (isTransformed ? GetPixelShift() : Vector3{});
    if (arguments.Count() < 6)
        self->SetVertex(int32_t(index), position, color);
    else
        self->SetTexturedVertex(int32_t(index), position, u, v, color);
    self->CommitVerticesLater();
}

void SetTexture(IPrimObject &self, int32_t stage, PyObject *texture) {
    // Raises for a value of another type before the object is changed.
    render::ITexture &picture = ReadValue<render::ITexture>(texture, "a render.texture is required!");
    self.SetTexture(uint32_t(stage), stage == 0 ? &picture.WithAllLevels() : &picture); // others may be lookup tables
}
void SetTechnique(IPrimObject &self, PyObject *technique) {
    self.SetTechnique(&ReadValue<render::ITechnique>(technique, "a render.technique is required!"));
}

// The number in CreateShape is how many vertices each list item holds. It is 0 where each item is
// itself a vertex. Functions that take Self need the wrapper's settings, while those that take
// IPrimObject work on the native object alone.
constexpr Methods<PyPrimitives> kMethods = {
    Method<CreateShape<PrimitiveKind::LineList, 2>>("create_line", "create_line([(vertex, vertex[, color]), ...])\n"
                                                                   "Makes the shape of lines."),
    Method<CreateShape<PrimitiveKind::TriangleList, 3>>("create_poly3",
                                                        "create_poly3([(vertex, vertex, vertex[, color]), ...])\n"
                                                        "Makes the shape of triangles, whose vertices run clockwise."),
    Method<CreateShape<PrimitiveKind::QuadList, 4>>(
        "create_poly4", "create_poly4([(vertex, vertex, vertex, vertex[, color]), ...])\n"
                        "Makes the shape of quads, whose vertices run clockwise. There can be 16384."),
    Method<CreateShape<PrimitiveKind::PointList, 0>>("create_point", "create_point([vertex, ...])\n"
                                                                     "Makes the shape of points."),
    Method<CreateShape<PrimitiveKind::LineStrip, 0>>("create_line_strip",
                                                     "create_line_strip([vertex, ...])\n"
                                                     "Makes the shape of one line through all vertices."),
    Method<CreateShape<PrimitiveKind::TriangleFan, 0>>("create_triangle_fan",
                                                       "create_triangle_fan([vertex, ...])\n"
                                                       "Makes the shape of triangles that share the first vertex."),
    Method<CreateShape<PrimitiveKind::TriangleStrip, 0>>(
        "create_triangle_strip",
        "create_triangle_strip([vertex, ...])\n"
        "Makes the shape of triangles, each of which shares two vertices with the one before."),
    Method<SetVertex>("set_vert", "set_vert(index, x, y, z[, color][, u, v])\n"
                                  "Changes one vertex of the shape."),
    Method<SetTexture>("set_texture", "set_texture(stage, texture)\n"
                                      "Sets a texture. The stage is 0 for the first one."),
    Method<SetTechnique>("set_technique", "set_technique(technique)\n"
                                          "Draws the shape with your own shader."),
    Method<[](Self<PyPrimitives> self, uint32_t color) { self.Held().color = color; }>(
        "set_color", "set_color(color)\n"
                     "Sets the color of new vertices that have none, as 0xAARRGGBB. At first it is black, or white if "
                     "the vertex has texture coordinates."),
    Method<[](IPrimObject &self) { self.Draw(); }>(
        "render", "render()\n"
                  "Draws the shape once more in this frame. Call it from render.post_world_render."),
};

// `transformed` lives in the wrapper and affects later shapes, while `top_most` is passed on to
// the native object.
constexpr Attributes<PyPrimitives> kAttributes = {
    Property<[](Self<PyPrimitives> self) { return self.Held().isTransformed; },
             [](Self<PyPrimitives> self, bool on) { self.Held().isTransformed = on; }>(
        "transformed", "a bool is required!", "bool: Whether the next shape is in pixels of the window."),
    Property<&IPrimObject::IsTopMost, &IPrimObject::SetTopMost>(
        "top_most", "a bool is required!",
        "bool: Whether the shape is drawn after everything else. Nearer objects still hide it."),
};

} // namespace

// Also registers the function with which PySpaceObject::Wrap makes wrappers for native objects of
// this type. If adding the type fails, that step is skipped and the result is false.
bool AddPrimitivesType(PyObject *module) {
    return AddKindType<PyPrimitives>(
        module, TypeId::kPrimitives,
        {.name = "world.primitives",
         .doc = "primitives(scene, flag = 0)\n"
                "A shape that a script makes of lines, triangles, or points. A vertex is a vector, or a tuple: x, y, z "
                "or a vector, then a color and the texture coordinates u, v, if you like.",
         .methods = kMethods,
         .attributes = kAttributes,
         .init = Init<Create, "scene", "flag">,
         .text = Repr<GetNameOrRaise<PyPrimitives, kViolation>>,
         .isSubclassable = false,
         .hasWeakReferences = true});
}

} // namespace kivo::world
