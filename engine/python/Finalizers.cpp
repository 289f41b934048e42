#include "engine/python/Finalizers.h"

#include "engine/python/ScriptThreads.h"
#include "engine/script/Host.h"
#include "engine/script/Ref.h"
#include "engine/script/Type.h"
#include "engine/scriptmodules/Generations.h"

#include <utility>

namespace kivo::python {

namespace {

ternaryfunc callFunction; // the interpreter's original functions
destructor closeGenerator;
PyObject *garbage, *collect, *newestOnly; // `gc.garbage`, `gc.collect` and its argument

// While the collector runs a script on one thread, other threads may release objects.
PyThreadState *collector = nullptr; // the thread that has collected last
int waiting = 0;                    // number of delayed calls since the last frame began

// Notes the thread on which the collector runs: only the collector calls tp_traverse. Hot path.
template <PyTypeObject &type>
void TrackCollector() {
    static const traverseproc goThrough = type.tp_traverse;
    type.tp_traverse = [](PyObject *container, visitproc visit, void *argument) {
        collector = _PyThreadState_Current;
        return goThrough(container, visit, argument);
    };
}

void MoveObjects(PyGC_Head &from, PyGC_Head &to) {
    if (from.gc.gc_next == &from) return;
    from.gc.gc_next->gc.gc_prev = to.gc.gc_prev;
    from.gc.gc_prev->gc.gc_next = &to;
    to.gc.gc_prev->gc.gc_next = from.gc.gc_next;
    to.gc.gc_prev = from.gc.gc_prev;
    from.gc.gc_next = from.gc.gc_prev = &from;
}

// Whether the collector is running on this thread, so that script code has to wait for the next frame. A forked copy of
// the process has no frames. The interpreter cannot tell, but it never starts a collection within another one. So this
// starts one for an empty generation and checks whether it took place. That is impossible while an exception is
// pending.
bool MustWait() {
    if (IsMainThread() || IsForkedCopy() || collector != _PyThreadState_Current || PyErr_Occurred()) return false;
    Generation &newest = GetGenerations()[0], &next = GetGenerations()[1];
    const int count = newest.count, collections = next.count;
    // During a long load there are no frames, and the garbage of a thread could fill the memory. So above this limit
    // only a full collection still waits, in which both counts are 0: that may destroy a level, while garbage of
    // threads is usually young.
    if (waiting >= 10'000 && collections + GetGenerations()[2].count > 0) return false;
    PyGC_Head aside;
    aside.gc.gc_next = aside.gc.gc_prev = &aside;
    MoveObjects(newest.head, aside);
    Ref::Take(PyCFunction_Call(collect, newestOnly, nullptr));
    MoveObjects(aside, newest.head);
    newest.count = count;
    return std::exchange(next.count, collections) == collections;
}

// The collector mistakes what the waiting object holds for a part of a cycle, and adds it to `gc.garbage`. So that list
// is cleared later. Real cycles are found again.
void DestroyLater(PyObject *object, void (*end)(PyObject *)) {
    if (waiting++ == 0) detail::EndOnMainThread(garbage, [](PyObject *) { waiting = 0; }); // once in a frame
    detail::EndOnMainThread(object, end);
    detail::EndOnMainThread(garbage, [](PyObject *list) { PyList_SetSlice(list, 0, PyList_GET_SIZE(list), nullptr); });
}

void CloseGenerator(PyObject *generator) {
    MustWait() ? DestroyLater(Ref::Share(generator).Release(), Py_DecRef) : closeGenerator(generator);
}

PyObject *GetLast(PyObject *tuple) { return PyTuple_GET_ITEM(tuple, PyTuple_GET_SIZE(tuple) - 1); }

// Makes a delayed call. A `__del__` needs no call: it runs when this releases its object. The callback of a weak
// reference only runs if the reference still exists.
void EndCall(PyObject *call) {
    PyObject *function = PyTuple_GET_ITEM(call, 0), *keywords = PyTuple_GET_ITEM(call, 1), *arguments = GetLast(call);
    const bool isCallback = PyWeakref_Check(GetLast(arguments)) && Py_REFCNT(GetLast(arguments)) > 1;
    if (isCallback && !Ref::Take(callFunction(function, arguments, keywords))) PyErr_WriteUnraisable(function);
    Py_DECREF(call);
}

// Whether the function may be a `__del__` or the callback of a weak reference.
bool IsFinalizer(PyObject *function, PyObject *of) {
    static PyObject *const name = PyString_InternFromString("__del__");
    if (PyWeakref_Check(of)) return true;
    return function == (PyInstance_Check(of) ? _PyInstance_Lookup(of, name) : _PyType_Lookup(Py_TYPE(of), name));
}

// Replaces the call of script functions. Hot path: used by all calls from the engine and the interpreter into scripts,
// but not by calls between scripts.
PyObject *CallFunction(PyObject *function, PyObject *arguments, PyObject *keywords) {
    const bool mayWait =
        !IsMainThread() && PyTuple_GET_SIZE(arguments) > 0 && IsFinalizer(function, GetLast(arguments));
    if (!mayWait || !MustWait()) return callFunction(function, arguments, keywords);
    DestroyLater(PyTuple_Pack(3, function, keywords ? keywords : Py_None, arguments), EndCall);
    return Ref::Share(Py_None).Release();
}

} // namespace

void RunFinalizersOnMainThread() {
    const Ref gc = Ref::Take(PyImport_ImportModule("gc"));
    collect = PyObject_GetAttrString(gc.Get(), "collect");
    newestOnly = Py_BuildValue("(i)", 0);
    garbage = PyObject_GetAttrString(gc.Get(), "garbage");
    TrackCollector<PyDict_Type>(); // nearly every cycle contains one of these types
    TrackCollector<PyList_Type>();
    TrackCollector<PyCell_Type>();
    callFunction = std::exchange(PyFunction_Type.tp_call, CallFunction);
    closeGenerator = std::exchange(PyGen_Type.tp_del, CloseGenerator);
}

} // namespace kivo::python
