#include "engine/script/PyCallback.h"

#include "engine/script/Errors.h"
#include "engine/script/ScriptCall.h"

namespace kivo::python {

void PyCallback::Invoke(PyObject *arguments) const {
    if (callable_ && !CallScript(callable_, arguments)) CheckScriptError();
}

bool PyCallback::IsSame(const void *other) const {
    PyObject *own = callable_.Get(), *object = static_cast<PyObject *>(const_cast<void *>(other));
    if (!own || !object || !PyMethod_Check(own) || !PyMethod_Check(object)) return own == object;
    return PyMethod_GET_FUNCTION(own) == PyMethod_GET_FUNCTION(object) &&
           PyMethod_GET_SELF(own) == PyMethod_GET_SELF(object) && PyMethod_GET_CLASS(own) == PyMethod_GET_CLASS(object);
}

} // namespace kivo::python
