#include "engine/scriptmodules/CycleDetection.h"

#include "engine/script/Errors.h"
#include "engine/scriptmodules/Generations.h"

#include <algorithm>

namespace kivo::python {

namespace {

bool s_isOn = false;

// Between two collections, the collector has marked every object as reachable.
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
    if (std::ranges::all_of(GetGenerations(), HoldsWholeObjects)) return;
    s_isOn = false;
    PyErr_SetString(PyExc_RuntimeError, "cycle detection find some objects are error!");
    CheckScriptError();
}

} // namespace kivo::python
