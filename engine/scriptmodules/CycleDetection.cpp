#include "engine/scriptmodules/CycleDetection.h"

#include "engine/script/Errors.h"

#include <algorithm>
#include <span>

namespace kivo::python {

namespace {

bool s_isOn = false;

// As the collector has them: three in a row, of which it shows the head of the first.
struct Generation {
    PyGC_Head head; // of a ring, in which each object lies behind a head of its own
    int threshold, count;
};
constexpr size_t kGenerationCount = 3;

// Between two collections every object counts as reachable.
bool IsWhole(const PyGC_Head &head) {
    const auto *object = reinterpret_cast<const PyObject *>(&head + 1);
    return head.gc.gc_refs == _PyGC_REFS_REACHABLE && head.gc.gc_next->gc.gc_prev == &head && object->ob_refcnt > 0;
}

bool HoldsWholeObjects(const Generation &generation) {
    const PyGC_Head *head = generation.head.gc.gc_next;
    while (head != &generation.head && IsWhole(*head)) head = head->gc.gc_next;
    return head == &generation.head;
}

} // namespace

void SetCycleDetection(int on) { s_isOn = on; }

void DetectBrokenObjects() {
    if (!s_isOn) return;
    const std::span generations(reinterpret_cast<const Generation *>(_PyGC_generation0), kGenerationCount);
    if (std::ranges::all_of(generations, HoldsWholeObjects)) return;
    s_isOn = false;
    PyErr_SetString(PyExc_RuntimeError, "cycle detection find some objects are error!");
    CheckScriptError();
}

} // namespace kivo::python
