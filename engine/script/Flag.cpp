#include "engine/script/Flag.h"

#include "engine/script/Mistakes.h"

namespace kivo::python {

bool detail::ReadFlag(PyObject *value) {
    if (PyBool_Check(value)) return value == Py_True;
    const bool isNumber = PyInt_CheckExact(value) || PyLong_CheckExact(value) || PyFloat_CheckExact(value);
    const bool isOn = isNumber && PyObject_IsTrue(value);
    if (value != Py_None)
        WarnAuthor("expected True or False, got a value of type %s, using %s", Py_TYPE(value)->tp_name,
                   isOn ? "True" : "False");
    return isOn;
}

} // namespace kivo::python
