#include "engine/script/ScriptCall.h"

#include <frameobject.h>

namespace kivo::python {

// Returns the script function that a callable runs. Null if it runs something else.
static PyObject *FindFunction(PyObject *callable) {
    if (PyMethod_Check(callable)) callable = PyMethod_GET_FUNCTION(callable);
    return PyFunction_Check(callable) ? callable : nullptr;
}

static PyCodeObject *GetCode(PyObject *function) {
    return reinterpret_cast<PyCodeObject *>(PyFunction_GET_CODE(function));
}

// Adds a call to the traceback, without local variables.
static void AddFrame(const char *file, const char *name, int line, PyObject *globals) {
    PyCodeObject *code = PyCode_NewEmpty(file, name, line);
    PyFrameObject *frame = code ? PyFrame_New(_PyThreadState_Current, code, globals, nullptr) : nullptr;
    Py_XDECREF(code);
    if (!frame) return;
    PyTraceBack_Here(frame);
    Py_DECREF(frame);
}

// Adds the callable to an exception that has no traceback. That happens if the arguments do not fit a script function,
// so that it never starts, and for engine functions, of which only the name is known.
static void AddPlace(PyObject *callable) {
    if (_PyThreadState_Current->curexc_traceback) return;
    if (PyObject *function = FindFunction(callable)) {
        const PyCodeObject *code = GetCode(function);
        return AddFrame(PyString_AS_STRING(code->co_filename), PyString_AS_STRING(code->co_name), code->co_firstlineno,
                        PyFunction_GET_GLOBALS(function));
    }
    PyObject *type, *value, *traceback;
    PyErr_Fetch(&type, &value, &traceback);
    const Ref name = Ref::Take(PyObject_Repr(callable));
    PyErr_Restore(type, value, traceback);
    if (name) AddFrame("a callback", PyString_AS_STRING(name.Get()), 0, PyEval_GetBuiltins());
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
