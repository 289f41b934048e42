#include "engine/script/ScriptCall.h"

namespace kivo::python {

Ref CallScript(Ref callable, PyObject *arguments) {
    const ScriptCall call;
    return Ref::Take(PyObject_CallObject(callable.Get(), arguments));
}

} // namespace kivo::python
