// A space object's position from scripts, beside the same vector in a matrix.

#include "engine/scriptmodules/MathValues.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/world/Probe.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using python::Ref;

// A kind with bounds that does nothing of its own when it moves.
struct PyPlain : world::PyKind<PyPlain, world::IVisibleObject, world::PyVisibleObject, "dead"> {};
void CreatePlain(PyPlain &self, world::IScene &scene) { self.Bind(tests::Place(scene, new tests::Probe, {})); }

constexpr char kObjects[] = R"(
import math3d, world
scene = world.scene()
plain, camera, light = world.plain(scene), scene.create_camera(), scene.create_light(world.LIGHT_TYPE_POINT)
matrix, place = math3d.matrix(), math3d.vector(1, 2, 3)
)";

PyObject *Find(const char *name) {
    static PyObject *const globals = [] {
        common::g_interfaces.renderer = new tests::FakeRenderer;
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
// These two work out their view and their bounds anew.
BENCHMARK_CAPTURE(Write, position_of_camera, "camera", "position");
BENCHMARK_CAPTURE(Write, position_of_light, "light", "position");

} // namespace
