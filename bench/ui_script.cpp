// Using the UI from scripts, compared with the same code written by hand for the interpreter; and nodes that follow
// objects in the world.

#include "engine/scriptmodules/MathValues.h"
#include "engine/world/IPyWorld.h"
#include "engine/world/script/WorldModule.h"
#include "engine/zidaruz/CocosSpaceObject.h"
#include "engine/zidaruz/script/Class.h"
#include "engine/zidaruz/script/ScriptModule.h"
#include "tests/support/FakeRenderer.h"
#include "tests/support/heap/HeapCalls.h"
#include "uikit/node/Node.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using python::Ref;

constexpr char kObjects[] = R"(
import math3d, world, zidaruz
from zidaruz import cc
node, child = cc.Node.create(), cc.Node.create()
def callback(seconds): pass

scene = world.scene()
scene.create_camera(True)
for i in range(1000):
    pin = zidaruz.cc_space_object()
    scene.add_object(pin)
    pin.position = math3d.vector(i % 30, i / 30, 100)
    pin.bind_object = cc.Node.create()
)";

PyObject *Find(const char *name) {
    static PyObject *const globals = [] {
        common::g_interfaces.renderer = new tests::FakeRenderer;
        Py_NoSiteFlag = 1;
        Py_InitializeEx(0);
        python::CreateMath3dModule();
        world::CreateWorldModule();
        zidaruz::PythonEngine::Instance().Start();
        if (!zidaruz::CreateScriptModule(&world::GetPyWorld()) || PyRun_SimpleString(kObjects) != 0) std::abort();
        return PyModule_GetDict(PyImport_AddModule("__main__"));
    }();
    return PyDict_GetItemString(globals, name);
}

// --- Methods

PyObject *SetPositionByHand(PyObject *self, PyObject *arguments) {
    float x, y;
    if (!PyArg_ParseTuple(arguments, "ff", &x, &y)) return nullptr;
    static_cast<cocos2d::Node *>(zidaruz::KitObject::Of(self).Get())->setPosition(x, y);
    Py_RETURN_NONE;
}

void CallMethod(benchmark::State &state, const Ref &method) {
    const Ref arguments = python::MakeTuple(1.5, 2.5);
    for (auto _ : state) benchmark::DoNotOptimize(Ref::Take(PyObject_Call(method.Get(), arguments.Get(), nullptr)));
}

// Two numbers are the second overload of setPosition.
void SetPosition(benchmark::State &state) {
    CallMethod(state, Ref::Take(PyObject_GetAttrString(Find("node"), "setPosition")));
}
BENCHMARK(SetPosition);

void SetPosition_ByHand(benchmark::State &state) {
    static PyMethodDef method{"setPosition", SetPositionByHand, METH_VARARGS, nullptr};
    CallMethod(state, Ref::Take(PyCFunction_New(&method, Find("node"))));
}
BENCHMARK(SetPosition_ByHand);

// --- Callbacks

void Callback(benchmark::State &state) {
    const auto callback = python::TakeExactly<std::function<void(float)>>(Find("callback"));
    for (auto _ : state) callback(0.5f);
}
BENCHMARK(Callback);

void Callback_BareCall(benchmark::State &state) {
    PyObject *callback = Find("callback");
    for (auto _ : state)
        benchmark::DoNotOptimize(Ref::Take(PyObject_Call(callback, python::MakeTuple(0.5f).Get(), nullptr)));
}
BENCHMARK(Callback_BareCall);

// Less work than any caller can do, because the arguments are created only once.
void Callback_BareCallWithKeptArguments(benchmark::State &state) {
    PyObject *callback = Find("callback");
    const Ref arguments = python::MakeTuple(0.5f);
    for (auto _ : state) benchmark::DoNotOptimize(Ref::Take(PyObject_Call(callback, arguments.Get(), nullptr)));
}
BENCHMARK(Callback_BareCallWithKeptArguments);

// --- The world

void PlaceAThousand(benchmark::State &state) {
    Find("scene");
    size_t allocations = 0;
    for (auto _ : state) {
        const size_t before = tests::heapCalls;
        zidaruz::CocosSpaceObject::PlaceAll({800, 600}, {800, 600});
        allocations += tests::heapCalls - before;
    }
    state.counters["allocations"] = double(allocations);
}
BENCHMARK(PlaceAThousand);

} // namespace
