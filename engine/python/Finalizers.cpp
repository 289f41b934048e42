#include "engine/python/Finalizers.h"

#include "engine/python/ScriptThreads.h"
#include "engine/script/Host.h"
#include "engine/script/Ref.h"
#include "engine/script/Type.h"
#include "engine/scriptmodules/Generations.h"

#include <utility>

namespace kivo::python {

namespace {

ternaryfunc callFunction; // these two are the interpreter's own
destructor closeGenerator;
PyObject *garbage, *collect, *newestOnly; // `gc.garbage`, `gc.collect` and its argument

// The collector may call a script on one thread, and others drop something meanwhile.
PyThreadState *collector = nullptr; // the thread that has collected last
int waiting = 0;                    // since the last frame began

// Only the collector goes through containers like this. Hot.
template <PyTypeObject &type>
void FollowCollector() {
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

// Whether the collector runs on this thread, and something is to wait for a frame: a copy of the process has none. The
// collector does not tell, but while it is at work it begins no second time. So this has it go through no object, which
// it does only while there is no exception.
bool MustWait() {
    if (IsMainThread() || IsForkedCopy() || collector != _PyThreadState_Current || PyErr_Occurred()) return false;
    Generation &newest = GetGenerations()[0], &next = GetGenerations()[1];
    const int count = newest.count, collections = next.count;
    // A long load has no frames, and a thread's own garbage could fill the memory. That dies young, a level does not:
    // both counts are 0 while the collector goes through all that there is.
    if (waiting >= 10'000 && collections + GetGenerations()[2].count > 0) return false;
    PyGC_Head aside;
    aside.gc.gc_next = aside.gc.gc_prev = &aside;
    MoveObjects(newest.head, aside);
    Ref::Take(PyCFunction_Call(collect, newestOnly, nullptr));
    MoveObjects(aside, newest.head);
    newest.count = count;
    return std::exchange(next.count, collections) == collections;
}

// What the object holds looks to the collector like a part of a circle, and stands in `gc.garbage` then. A real one it
// finds again.
void EndLater(PyObject *object, void (*end)(PyObject *)) {
    if (waiting++ == 0) detail::EndOnMainThread(garbage, [](PyObject *) { waiting = 0; }); // once in a frame
    detail::EndOnMainThread(object, end);
    detail::EndOnMainThread(garbage, [](PyObject *list) { PyList_SetSlice(list, 0, PyList_GET_SIZE(list), nullptr); });
}

void CloseGenerator(PyObject *generator) {
    MustWait() ? EndLater(Ref::Share(generator).Release(), Py_DecRef) : closeGenerator(generator);
}

PyObject *GetLast(PyObject *tuple) { return PyTuple_GET_ITEM(tuple, PyTuple_GET_SIZE(tuple) - 1); }

// A `__del__` comes by itself when this drops its object, and a callback only if its weak reference is still held.
void EndCall(PyObject *call) {
    PyObject *function = PyTuple_GET_ITEM(call, 0), *keywords = PyTuple_GET_ITEM(call, 1), *arguments = GetLast(call);
    const bool isCallback = PyWeakref_Check(GetLast(arguments)) && Py_REFCNT(GetLast(arguments)) > 1;
    if (isCallback && !Ref::Take(callFunction(function, arguments, keywords))) PyErr_WriteUnraisable(function);
    Py_DECREF(call);
}

// Whether it may be a `__del__` or the callback of a weak reference.
bool SeesToEnd(PyObject *function, PyObject *of) {
    static PyObject *const name = PyString_InternFromString("__del__");
    if (PyWeakref_Check(of)) return true;
    return function == (PyInstance_Check(of) ? _PyInstance_Lookup(of, name) : _PyType_Lookup(Py_TYPE(of), name));
}

// Hot: all that the engine and the interpreter call in scripts, though not what these call among each other.
PyObject *CallFunction(PyObject *function, PyObject *arguments, PyObject *keywords) {
    const bool mayWait = !IsMainThread() && PyTuple_GET_SIZE(arguments) > 0 && SeesToEnd(function, GetLast(arguments));
    if (!mayWait || !MustWait()) return callFunction(function, arguments, keywords);
    EndLater(PyTuple_Pack(3, function, keywords ? keywords : Py_None, arguments), EndCall);
    return Ref::Share(Py_None).Release();
}

} // namespace

void EndCyclesOnMainThread() {
    const Ref gc = Ref::Take(PyImport_ImportModule("gc"));
    collect = PyObject_GetAttrString(gc.Get(), "collect");
    newestOnly = Py_BuildValue("(i)", 0);
    garbage = PyObject_GetAttrString(gc.Get(), "garbage");
    FollowCollector<PyDict_Type>(); // hardly a circle has none of these
    FollowCollector<PyList_Type>();
    FollowCollector<PyCell_Type>();
    callFunction = std::exchange(PyFunction_Type.tp_call, CallFunction);
    closeGenerator = std::exchange(PyGen_Type.tp_del, CloseGenerator);
}

} // namespace kivo::python
