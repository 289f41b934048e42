#pragma once

#include "engine/script/Ref.h"

namespace kivo::python {

// A function of a script module that one of the engine's has replaced. Lives as long as the process.
struct PyHookedMethod {
    Ref replaced;
    PyMethodDef def{}; // of the replacement, which is called in the same way as what it replaces
};

// The path is "function" or "Class.method". A failure is logged, and leaves the function as it is.
void HookModuleMethod(const char *module, const char *path, PyCFunction hook, PyHookedMethod &record);

// With what the hook was called with.
PyObject *CallReplaced(PyObject *self, PyObject *arguments, const PyHookedMethod &record);

// -1 stands for any count.
bool MatchArgCount(int count, PyObject *arguments);

} // namespace kivo::python
