#include "engine/script/PyObjectPlus.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <vector>

using namespace kivo::python;

namespace {

int Compare(PyObject *a, PyObject *b) { return a == b ? 0 : uintptr_t(a) > uintptr_t(b) ? 1 : -1; }

PyObject *RichCompare(PyObject *a, PyObject *b, int operation) {
    if (operation == Py_EQ || operation == Py_NE) return PyBool_FromLong((a == b) == (operation == Py_EQ));
    return PyErr_Format(PyExc_TypeError, "PyObjectPlus does not support this operation");
}

PyObject *Refuse(PyTypeObject *type, PyObject *, PyObject *) {
    return PyErr_Format(PyExc_TypeError, "%s() Cannot directly construct objects of this type", type->tp_name);
}

std::string Print(const PyObjectPlus &object) { return object.ToString(); }

int SetAttribute(PyObject *self, PyObject *name, PyObject *value) {
    if (value || !_PyType_Lookup(Py_TYPE(self), name)) return PyObject_GenericSetAttr(self, name, value);
    PyErr_Format(PyExc_AttributeError, "attributes of '%s' objects cannot be deleted", Py_TYPE(self)->tp_name);
    return -1;
}

constexpr Methods<PyObjectPlus> kMethods = {ObjectMethod<&PyObjectPlus::ToString, "ToString(char *)">()};

void RegisterBaseType() {
    PyObjectPlus::Type &type = PyObjectPlus::BaseType;
    type.tp_basicsize = sizeof(PyObjectPlus);
    type.tp_weaklistoffset = sizeof(PyObject);
    const TypeSpec<PyObjectPlus> spec{
        .name = "PyObjectPlus", .methods = kMethods, .text = Repr<Print>, .isSubclassable = false};
    detail::FillType(type, detail::GetLayout(spec));
    type.tp_setattro = SetAttribute;
    type.tp_compare = Compare;
    type.tp_richcompare = RichCompare;
    type.tp_hash = [](PyObject *object) { return _Py_HashPointer(object); };
    type.tp_new = Refuse;
    PyType_Ready(&type);
}

} // namespace

PyObjectPlus::Type PyObjectPlus::BaseType;

PyObjectPlus::PyObjectPlus(Type *type, Link link) : PyObject{}, type_(type) {
    if (link == Link::Now) InitScriptObject();
}

void PyObjectPlus::InitScriptObject() {
    if (isLinked_) return;
    ob_type = type_;
    ob_refcnt = 1;
    isLinked_ = true;
    if (PyType_IS_GC(type_)) PyObject_GC_Track(static_cast<PyObject *>(this));
    type_->instanceCount = std::max(type_->instanceCount, 0) + 1;
}

void PyObjectPlus::ReleaseScriptObject() {
    if (!isLinked_) return;
    isLinked_ = false;
    PyObject_GC_UnTrack(static_cast<PyObject *>(this));
    if (--type_->instanceCount == 0) type_->instanceCount = -1;
}

Ref PyObjectPlus::Share() {
    InitScriptObject();
    return Ref::Share(this);
}

std::string PyObjectPlus::ToString(const std::optional<std::string> &) const {
    char address[24];
    std::snprintf(address, sizeof address, " at 0x%08" PRIXPTR,
                  reinterpret_cast<uintptr_t>(static_cast<const PyObject *>(this)));
    return std::string(type_->tp_name) + address;
}

namespace kivo::python::detail {

void RaiseWrongObject(const PyTypeObject &wanted, const char *label) {
    Raise(PyExc_TypeError, "%s must be set to a %s", label, wanted.tp_name);
}

PyObject *ReportArgumentCount(const char *call, int minCount) {
    // "Name(type, type)"
    std::string text = call;
    char *const name = text.data(), *type = std::strchr(name, '(');
    *type++ = '\0';
    text.back() = '\0';
    std::vector<const char *> types;
    for (; type && *type; type = std::strstr(type, ", ")) {
        if (!types.empty()) *type = '\0', type += 2;
        types.push_back(type);
    }
    return ReportArgumentError(name, minCount, types);
}

int RefuseWrite(PyObject *self, PyObject *, void *name) {
    PyErr_Format(PyExc_TypeError, "Sorry, the attribute %s in %s is read-only", static_cast<const char *>(name),
                 Py_TYPE(self)->tp_name);
    return -1;
}

void RegisterObjectType(PyObjectPlus::Type &type, const TypeLayout &layout) {
    if (!PyObjectPlus::BaseType.tp_name) RegisterBaseType();
    type.tp_weaklistoffset = sizeof(PyObject);
    FillType(type, layout);
    PyType_Ready(&type);
}

} // namespace kivo::python::detail
