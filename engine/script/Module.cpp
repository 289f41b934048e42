#include "engine/script/Module.h"

#include "engine/script/Host.h"

#include <cstring>
#include <list>
#include <map>
#include <vector>

namespace kivo::python {

namespace {

// The interpreter keeps tables for good and wants an empty entry at their end.
template <class Entry>
Entry *Keep(std::span<const Entry> table) {
    if (table.empty()) return nullptr;
    static auto &tables = *new std::list<std::vector<Entry>>;
    std::vector<Entry> &copy = tables.emplace_back(table.begin(), table.end());
    copy.emplace_back();
    return copy.data();
}

struct RegisteredType {
    PyTypeObject *type;
    newfunc make;
    Refusal refusal;
};
auto &types = *new std::map<std::string_view, RegisteredType>; // by name; for good, as the interpreter uses them

// Also for a type that a script derived from one of these.
PyObject *RefuseNew(PyTypeObject *type, PyObject *, PyObject *) {
    for (; type; type = type->tp_base) {
        auto found = types.find(type->tp_name);
        if (found == types.end() || found->second.type != type) continue;
        PyErr_SetString(*found->second.refusal.exception, found->second.refusal.text);
        break;
    }
    return nullptr;
}

// Types of plug-in libraries are the host's, which tells of them in the log.
PyTypeObject *KeepType(const PyTypeObject &type) {
    return g_hostHooks.keepType ? g_hostHooks.keepType(type) : new PyTypeObject(type);
}

} // namespace

void detail::RaiseWrongType(const PyTypeObject *wanted, const char *error) {
    if (error) Raise(PyExc_TypeError, "%s", error);
    Raise(PyExc_TypeError, "a %s is required!", wanted ? wanted->tp_name : "registered type");
}

void detail::RequireValue(PyObject *value) {
    if (!value) Raise(PyExc_ValueError, "cannot be null!");
}

void detail::FillType(PyTypeObject &type, const TypeSpec &spec) {
    type.tp_name = spec.name;
    type.tp_doc = spec.doc;
    type.tp_flags = Py_TPFLAGS_DEFAULT | (spec.isSubclassable ? Py_TPFLAGS_BASETYPE : 0);
    type.tp_methods = Keep(spec.methods);
    type.tp_getset = Keep(spec.attributes);
    type.tp_init = spec.init;
    type.tp_repr = type.tp_str = spec.text;
    type.tp_base = spec.base;
    if (spec.finish) spec.finish(type);
}

PyTypeObject *detail::CreateType(const TypeSpec &spec, PyTypeObject slots) {
    FillType(slots, spec);
    const newfunc make = slots.tp_new;
    if (spec.refusal.exception) slots.tp_new = RefuseNew;
    PyTypeObject *type = KeepType(slots);
    if (PyType_Ready(type) != 0) return nullptr;
    types[type->tp_name] = {type, make, spec.refusal};
    return type;
}

PyTypeObject *FindType(const char *name) {
    auto found = types.find(name);
    return found == types.end() ? nullptr : found->second.type;
}

PyObject *NewObject(const char *typeName) {
    auto found = types.find(typeName);
    if (found == types.end()) return PyErr_Format(PyExc_RuntimeError, "There is no type %s", typeName);
    return found->second.make(found->second.type, nullptr, nullptr);
}

PyObject *CreateModule(const ModuleSpec &spec) {
    static PyMethodDef none[] = {{}};
    PyMethodDef *functions = Keep(spec.functions);
    PyObject *module = Py_InitModule4(spec.name, functions ? functions : none, spec.doc, nullptr, PYTHON_API_VERSION);
    for (const Constant &constant : spec.constants)
        if (module && PyModule_AddIntConstant(module, constant.name, constant.value) != 0) return nullptr;
    return module;
}

bool AddType(PyObject *module, PyTypeObject *type) {
    if (!type) {
        PyErr_Clear();
        return false;
    }
    const char *dot = std::strrchr(type->tp_name, '.');
    PyObject *object = Ref::Share(reinterpret_cast<PyObject *>(type)).Release(); // the module takes it over
    return PyModule_AddObject(module, dot ? dot + 1 : type->tp_name, object) == 0;
}

} // namespace kivo::python
