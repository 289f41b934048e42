#include "engine/python/CycleCollector.h"

#include "engine/python/ScriptThreads.h"
#include "engine/script/WrapFunction.h"
#include "engine/scriptmodules/Generations.h"

#include <algorithm>
#include <climits>
#include <optional>
#include <utility>

namespace kivo::python {

namespace {

std::optional<int> own; // the game's threshold, while the higher one holds

int &Threshold() { return GetGenerations().front().threshold; }

void ShowOwnThreshold() {
    if (own) Threshold() = *std::exchange(own, std::nullopt);
}

PyObject *CallWithOwn(PyObject *original, PyObject *arguments) {
    ShowOwnThreshold();
    PyObject *result = PyObject_CallObject(original, arguments);
    SpareThreads();
    return result;
}

} // namespace

void KeepOwnThreshold() {
    static PyMethodDef functions[] = {{"get_threshold", CallWithOwn, METH_VARARGS},
                                      {"set_threshold", CallWithOwn, METH_VARARGS}};
    for (PyMethodDef &function : functions) WrapFunction("gc", function);
}

void SpareThreads() {
    constexpr int factor = 100;
    if (own || !HasThreads()) return;
    own = Threshold();
    Threshold() = std::clamp(*own, INT_MIN / factor, INT_MAX / factor) * factor;
}

void CollectCycles() {
    if (!own) return;
    ShowOwnThreshold();
    // What a frame makes and drops again makes the interpreter collect, too, but its end shows nothing of that.
    constexpr int madeAndDropped = 1000;
    GetGenerations().front().count += madeAndDropped;
    // Not a list or a tuple: the interpreter keeps old ones, which start nothing.
    if (PyObject *object = _PyObject_GC_Malloc(0)) PyObject_GC_Del(object);
    SpareThreads(); // before any of them has its turn
}

} // namespace kivo::python
