#include "engine/script/ScriptCall.h"

#include <frameobject.h>

namespace kivo::python {

// What a callable runs, unless that is no function of a script's.
static PyObject *FindFunction(PyObject *callable) {
    if (PyMethod_Check(callable)) callable = PyMethod_GET_FUNCTION(callable);
    return PyFunction_Check(callable) ? callable : nullptr;
}

static PyCodeObject *GetCode(PyObject *function) {
    return reinterpret_cast<PyCodeObject *>(PyFunction_GET_CODE(function));
}

// A function that does not take these arguments has not begun, so its exception would name no place.
static void AddPlace(PyObject *callable) {
    PyThreadState *thread = _PyThreadState_Current;
    PyObject *function = FindFunction(callable);
    if (thread->curexc_traceback || !function) return;
    const PyCodeObject *code = GetCode(function);
    // Without the function's variables, which were never made.
    PyCodeObject *line =
        PyCode_NewEmpty(PyString_AS_STRING(code->co_filename), PyString_AS_STRING(code->co_name), code->co_firstlineno);
    PyFrameObject *frame = line ? PyFrame_New(thread, line, PyFunction_GET_GLOBALS(function), nullptr) : nullptr;
    Py_XDECREF(line);
    if (!frame) return;
    PyTraceBack_Here(frame);
    Py_DECREF(frame);
}

Ref CallScript(Ref callable, PyObject *arguments) {
    const ScriptCall call;
    Ref result = Ref::Take(PyObject_CallObject(callable.Get(), arguments));
    if (!result) AddPlace(callable.Get());
    return result;
}

std::string NamePlace(PyObject *callable) {
    PyObject *function = FindFunction(callable);
    if (!function) return {};
    const PyCodeObject *code = GetCode(function);
    return PyString_AS_STRING(code->co_filename) + std::string(", line ") + std::to_string(code->co_firstlineno) + ": ";
}

} // namespace kivo::python
