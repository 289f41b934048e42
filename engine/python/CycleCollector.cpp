#include "engine/python/CycleCollector.h"

#include "engine/python/ScriptThreads.h"
#include "engine/script/WrapFunction.h"
#include "engine/scriptmodules/Generations.h"

#include <algorithm>
#include <array>
#include <climits>
#include <optional>
#include <utility>

namespace kivo::python {

namespace {

struct Numbers {
    int threshold, count;
};
std::optional<std::array<Numbers, 3>> own; // the game's, while others hold

void ShowOwnNumbers() {
    if (!own) return;
    for (size_t i = 0; i < own->size(); ++i) {
        GetGenerations()[i].threshold = (*own)[i].threshold;
        GetGenerations()[i].count += (*own)[i].count;
    }
    own.reset();
}

PyObject *CallWithOwn(PyObject *original, PyObject *arguments) {
    ShowOwnNumbers();
    PyObject *result = PyObject_CallObject(original, arguments);
    SpareThreads();
    return result;
}

} // namespace

void KeepOwnThresholds() {
    static PyMethodDef functions[] = {{"get_threshold", CallWithOwn, METH_VARARGS},
                                      {"set_threshold", CallWithOwn, METH_VARARGS}};
    for (PyMethodDef &function : functions) WrapFunction("gc", function);
}

void SpareThreads() {
    if (!HasThreads()) return ShowOwnNumbers();
    if (own) return;
    constexpr int factor = 100, share = 10; // of two generations, so that all is gone through after as many as ever
    const std::span<Generation> generations = GetGenerations();
    int &newest = generations[0].threshold;
    own = {{{newest, 0}}};
    newest = std::clamp(newest, INT_MIN / factor, INT_MAX / factor) * factor;
    // In a long load whole levels may come and go. What frames have collected before does not count there: a thread
    // would take the old objects at once.
    for (size_t i = 1; i < own->size(); ++i) {
        Generation &older = generations[i];
        (*own)[i] = {older.threshold, std::exchange(older.count, 0)};
        older.threshold /= share;
    }
}

void CollectCycles() {
    if (!own) return;
    ShowOwnNumbers();
    // What a frame makes and drops again makes the interpreter collect, too, but its end shows nothing of that.
    constexpr int madeAndDropped = 1000;
    static int uncounted = 0; // since the last collection
    uncounted = std::min(uncounted + madeAndDropped, INT_MAX / 2);
    int &count = GetGenerations().front().count;
    count += uncounted;
    // Not a list or a tuple: the interpreter keeps old ones, which start nothing.
    if (PyObject *object = _PyObject_GC_Malloc(0)) PyObject_GC_Del(object);
    // Scripts that collect by themselves go by the interpreter's own count.
    if (count >= uncounted)
        count -= uncounted;
    else
        uncounted = 0;
    SpareThreads(); // before any of them has its turn
}

} // namespace kivo::python
