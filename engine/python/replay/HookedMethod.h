#pragma once

#include "engine/script/Ref.h"

namespace kivo::python {

// A function of a script module that an engine function has replaced. Must exist as long as the process.
struct PyHookedMethod {
    Ref replaced;
    PyMethodDef def{}; // the new function, with the calling convention of the old one
};

// Replaces a function. `path` is "function" or "Class.method". If that fails, logs it and leaves the function
// unchanged.
void HookModuleMethod(const char *module, const char *path, PyCFunction hook, PyHookedMethod &record);

// Calls the replaced function with the arguments of its hook.
PyObject *CallReplaced(PyObject *self, PyObject *arguments, const PyHookedMethod &record);

// -1 stands for any count.
bool MatchArgCount(int count, PyObject *arguments);

} // namespace kivo::python
