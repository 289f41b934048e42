#include "engine/script/ScriptCall.h"

#include <frameobject.h>

namespace kivo::python {

// A function that does not take these arguments has not begun, so its exception would name no place.
static void AddPlace(PyObject *callable) {
    PyThreadState *thread = _PyThreadState_Current;
    if (PyMethod_Check(callable)) callable = PyMethod_GET_FUNCTION(callable);
    if (thread->curexc_traceback || !PyFunction_Check(callable)) return;
    const auto *code = reinterpret_cast<const PyCodeObject *>(PyFunction_GET_CODE(callable));
    // Without the function's variables, which were never made.
    PyCodeObject *line =
        PyCode_NewEmpty(PyString_AS_STRING(code->co_filename), PyString_AS_STRING(code->co_name), code->co_firstlineno);
    PyFrameObject *frame = line ? PyFrame_New(thread, line, PyFunction_GET_GLOBALS(callable), nullptr) : nullptr;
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

} // namespace kivo::python
