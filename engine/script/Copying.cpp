#include "engine/script/Copying.h"

#include "engine/script/Module.h"

#include <unordered_map>

namespace kivo::python {

namespace {

struct ValueType {
    newfunc make;
    detail::PartsEntries parts;
};
auto &valueTypes = *new std::unordered_map<const PyTypeObject *, ValueType>; // never freed, like the types

const ValueType *FindValueType(PyObject *type) {
    const auto found = valueTypes.find(GetOwnType(reinterpret_cast<PyTypeObject *>(type)));
    return found == valueTypes.end() ? nullptr : &found->second;
}

// Pickles refer to this function by its name in scripts.
Ref Restore(PyObject *type, PyObject *parts) {
    const ValueType *own = PyType_Check(type) ? FindValueType(type) : nullptr;
    if (!own || !PyTuple_Check(parts)) Raise(PyExc_TypeError, "a type of values and a tuple are required!");
    Ref value = Checked(own->make(reinterpret_cast<PyTypeObject *>(type), nullptr, nullptr));
    Checked(own->parts.set(value.Get(), parts, nullptr));
    return value;
}

constexpr char kModule[] = "_values", kRestore[] = "restore";
constexpr PyMethodDef kFunctions[] = {
    Function<Restore, AnyThread>(kRestore, "restore(type, parts) -> value\n"
                                           "Makes a copy or an unpickled value. Scripts do not need to call it."),
};

Ref GetReduce(PyObject *type) { return Checked(PyObject_GetAttrString(type, "__reduce__")); }

Ref Reduce(PyObject *self, PyObject *) {
    auto *type = reinterpret_cast<PyObject *>(Py_TYPE(self)), *base = reinterpret_cast<PyObject *>(&PyBaseObject_Type);
    const ValueType *own = FindValueType(type);
    const bool hasOwnReduce = GetReduce(type).Get() != GetReduce(base).Get();
    if (!own && !hasOwnReduce && !PyObject_HasAttrString(type, "__getstate__"))
        Raise(PyExc_TypeError, "%s objects cannot be copied or pickled", Py_TYPE(self)->tp_name);
    // Protocol 2 includes everything that a class can add, even __slots__. Older protocols can write its result.
    Ref usual =
        Checked(PyObject_CallMethod(base, const_cast<char *>("__reduce_ex__"), const_cast<char *>("Oi"), self, 2));
    if (!own || hasOwnReduce) return usual;
    const Ref restore = Checked(PyObject_GetAttrString(PyImport_AddModule(kModule), kRestore));
    const Ref parts = Checked(own->parts.get(self)), attributes = Checked(PySequence_GetItem(usual.Get(), 2));
    return MakeTuple(restore, MakeTuple(Ref::Share(type), parts), attributes);
}

} // namespace

const PyMethodDef detail::kReduceMethod = MethodOf<PyObject>(Method<Reduce, AnyThread>("__reduce_ex__", nullptr));

void detail::AddValueType(const PyTypeObject *type, newfunc make, const PartsEntries &parts) {
    CreateModule({.name = kModule, .functions = kFunctions});
    valueTypes[type] = {make, parts};
}

} // namespace kivo::python
