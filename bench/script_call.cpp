// Calling a script function by its name, compared with the same call inside the interpreter; and a bound method,
// compared with one that is written by hand.

#include "engine/loading/IEventRecorder.h"
#include "engine/python/Python.h"
#include "engine/script/PyObjectPlus.h"
#include "engine/scriptmodules/MathValues.h"
#include "tests/support/TempFolder.h"

#include <benchmark/benchmark.h>

using namespace kivo;

// Starts the interpreter on first use, with a one-line module from a temporary folder, and returns
// the same host from then on. The folder is static too, so it outlives the benchmarks. Each
// benchmark calls this before it makes a Python object, so any of them can run alone or first. The
// benchmarks come in pairs that do the same work, and build their arguments before the loop where
// the call allows it.
static python::Python &Host() {
    static python::Python &host = [&]() -> python::Python & {
        static tests::TempFolder folder;
        folder.Write("init.py", "def add(a, b): return a + b\n");
        python::Python::Instance().Start(game::RecordMode::None, folder.Path().c_str());
        return python::Python::Instance();
    }();
    return host;
}

static void CallModuleFunction(benchmark::State &state) {
    python::Python &host = Host();
    for (auto _ : state) {
        int sum = 0;
        // The function is found by name and the arguments are converted on each call, which the
        // next benchmark does once, before its loop.
        host.CallModuleFunction("init", "add", "i", &sum, "(ii)", 1, 2);
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(CallModuleFunction);

static void PyObject_Call_SameFunction(benchmark::State &state) {
    python::Ref function = python::Ref::Take(Host().FindObject("init", "add"));
    python::Ref arguments = python::MakeTuple(1, 2);
    for (auto _ : state)
        benchmark::DoNotOptimize(python::Ref::Take(PyObject_Call(function.Get(), arguments.Get(), nullptr)));
}
BENCHMARK(PyObject_Call_SameFunction);

static PyObject *DotByHand(PyObject *self, PyObject *arguments) {
    PyObject *other;
    // On failure, the exception is already set. The reference in `other` is borrowed from the
    // tuple, so it is not released here.
    if (!PyArg_ParseTuple(arguments, "O", &other)) return nullptr;
    using Vector = python::Instance<math3d::Vector3>;
    // Must come before Vector::Of(other), which would otherwise read a foreign object as a vector.
    if (!Vector::Check(other)) {
        PyErr_SetString(PyExc_TypeError, "a math3d.vector is required!");
        return nullptr;
    }
    return PyFloat_FromDouble(Vector::Of(self).Dot(Vector::Of(other)));
}

static void CallMethod(benchmark::State &state, PyCFunction method) {
    Host();
    // The vector is both self and the argument, so the result is 1 + 4 + 9 = 14.
    python::Ref vector = python::MakeValue(math3d::Vector3{1, 2, 3}), arguments = python::MakeTuple(vector);
    for (auto _ : state) benchmark::DoNotOptimize(python::Ref::Take(method(vector.Get(), arguments.Get())));
}
static float Dot(const math3d::Vector3 &self, const math3d::Vector3 &other) { return self.Dot(other); }
constexpr python::MethodOf<math3d::Vector3> kDot = python::Method<Dot>("dot", "");
BENCHMARK_CAPTURE(CallMethod, BoundByItsSignature, kDot.ml_meth);
BENCHMARK_CAPTURE(CallMethod, WrittenByHand, DotByHand);

struct Adder : PyObjectPlus {
    Adder() : PyObjectPlus(&python::g_objectType<Adder>) {}
    int Add(int a, int b) const { return a + b; }
};
// The same C++ method bound in two ways. The benchmarks below pick them by index.
constexpr python::Methods<Adder> kAdd = {python::Method<&Adder::Add>("Add", ""),
                                         python::ObjectMethod<&Adder::Add, "Add(int, int)">()};

static void AddTwoInts(benchmark::State &state, PyCFunction method) {
    Host();
    // Lives on the stack, and its address is passed as self, so no Python allocation for the
    // object is timed.
    Adder adder;
    python::Ref arguments = python::MakeTuple(1, 2);
    for (auto _ : state) benchmark::DoNotOptimize(python::Ref::Take(method(&adder, arguments.Get())));
}
BENCHMARK_CAPTURE(AddTwoInts, Method, kAdd[0].ml_meth);
BENCHMARK_CAPTURE(AddTwoInts, ObjectMethod, kAdd[1].ml_meth);
