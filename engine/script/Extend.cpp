#include "engine/script/Extend.h"

namespace kivo::python {

namespace {

bool HasMember(const PyTypeObject *type, const char *member) {
    if (!type) PyErr_Format(PyExc_SystemError, "The type of %s is not registered", member);
    return type;
}

bool Enter(PyTypeObject &type, const char *name, PyObject *made) {
    const Ref descriptor = Ref::Take(made);
    if (!descriptor || PyDict_SetItemString(type.tp_dict, name, descriptor.Get()) != 0) return false;
    PyType_Modified(&type);
    return true;
}

} // namespace

bool detail::AddMember(PyTypeObject *type, const PyMethodDef &method) {
    if (!HasMember(type, method.ml_name)) return false;
    auto *entry = const_cast<PyMethodDef *>(&method);
    if (!(method.ml_flags & METH_STATIC)) return Enter(*type, method.ml_name, PyDescr_NewMethod(type, entry));
    const Ref function = Ref::Take(PyCFunction_New(entry, nullptr));
    return function && Enter(*type, method.ml_name, PyStaticMethod_New(function.Get()));
}

bool detail::AddMember(PyTypeObject *type, const PyGetSetDef &attribute) {
    return HasMember(type, attribute.name) &&
           Enter(*type, attribute.name, PyDescr_NewGetSet(type, const_cast<PyGetSetDef *>(&attribute)));
}

} // namespace kivo::python
