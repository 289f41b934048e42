// Reading and writing the position of a space object from scripts, compared with the same vector in a matrix; and
// creating a shape of 10,000 quads, compared with a loop that only reads its tuples.

#include "engine/scriptmodules/MathValues.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/world/Probe.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using python::Ref;

// An object type with bounds, which does nothing itself when it moves.
struct PyPlain : world::PyKind<PyPlain, world::IVisibleObject, world::PyVisibleObject, "dead"> {};
void CreatePlain(PyPlain &self, world::IScene &scene) { self.Bind(tests::Place(scene, new tests::Probe, {})); }

constexpr char kObjects[] = R"(
import math3d, world
scene = world.scene()
plain, camera, light = world.plain(scene), scene.create_camera(), scene.create_light(world.LIGHT_TYPE_POINT)
matrix, place = math3d.matrix(), math3d.vector(1, 2, 3)
create_poly4 = world.primitives(scene).create_poly4
quads = [tuple((i + 0.5, corner + 0.5, i * 0.25) for corner in range(4)) + (0xff000000 + i,) for i in range(10000)]
fewer = quads[1:]
)";

PyObject *Find(const char *name) {
    static PyObject *const globals = [] {
        new render::RendererRig;
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        python::CreateMath3dModule();
        world::CreateWorldModule();
        python::AddType<PyPlain, world::PyVisibleObject>(PyImport_AddModule("world"),
                                                         {.name = "world.plain", .init = python::Init<CreatePlain>});
        if (PyRun_SimpleString(kObjects) != 0) std::abort();
        return PyModule_GetDict(PyImport_AddModule("__main__"));
    }();
    return PyDict_GetItemString(globals, name);
}

void Read(benchmark::State &state, const char *global, const char *attribute) {
    PyObject *object = Find(global);
    const Ref name = Ref::Take(PyString_InternFromString(attribute));
    for (auto _ : state) benchmark::DoNotOptimize(Ref::Take(PyObject_GetAttr(object, name.Get())));
}
BENCHMARK_CAPTURE(Read, matrix_translation, "matrix", "translation");
BENCHMARK_CAPTURE(Read, position, "plain", "position");

void Write(benchmark::State &state, const char *global, const char *attribute) {
    PyObject *object = Find(global), *place = Find("place");
    const Ref name = Ref::Take(PyString_InternFromString(attribute));
    for (auto _ : state) benchmark::DoNotOptimize(PyObject_SetAttr(object, name.Get(), place));
}
BENCHMARK_CAPTURE(Write, matrix_translation, "matrix", "translation");
BENCHMARK_CAPTURE(Write, position, "plain", "position");
// These two also have to update their view and their bounds.
BENCHMARK_CAPTURE(Write, position_of_camera, "camera", "position");
BENCHMARK_CAPTURE(Write, position_of_light, "light", "position");

void ReadQuads(benchmark::State &state) {
    PyObject *quads = Find("quads");
    for (auto _ : state)
        for (Py_ssize_t i = 0; i < PyList_Size(quads); ++i) {
            PyObject *quad = PyList_GetItem(quads, i);
            benchmark::DoNotOptimize(PyLong_AsUnsignedLong(PyTuple_GetItem(quad, 4)));
            for (int corner = 0; corner < 4; ++corner) {
                PyObject *vertex = PyTuple_GetItem(quad, corner);
                for (int axis = 0; axis < 3; ++axis)
                    benchmark::DoNotOptimize(PyFloat_AsDouble(PyTuple_GetItem(vertex, axis)));
            }
        }
}
BENCHMARK(ReadQuads)->Unit(benchmark::kMicrosecond);

// Uses two lists in turn. If their lengths differ, every call creates new buffers.
void CreateQuads(benchmark::State &state, const char *other) {
    PyObject *create = Find("create_poly4"), *lists[] = {Find("quads"), Find(other)};
    for (size_t turn = 0; auto _ : state) Ref::Take(PyObject_CallFunctionObjArgs(create, lists[turn++ % 2], nullptr));
}
BENCHMARK_CAPTURE(CreateQuads, same_count, "quads")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(CreateQuads, other_count, "fewer")->Unit(benchmark::kMicrosecond);

} // namespace
