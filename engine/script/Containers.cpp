#include "engine/script/Containers.h"

namespace kivo::python::detail {

Ref ReadItems(PyObject *value, const char *error) {
    if (PyTuple_Check(value)) return Ref::Share(value);
    RequireType(PyList_Check(value), error, "a list or tuple is required!");
    return Checked(PyList_AsTuple(value));
}

void RequireTuple(PyObject *value, size_t size, const char *error) {
    RequireType(PyTuple_Check(value), error, "a tuple is required!");
    if (size_t(PyTuple_GET_SIZE(value)) != size) Raise(PyExc_ValueError, "tuple size must be %zu!", size);
}

} // namespace kivo::python::detail
