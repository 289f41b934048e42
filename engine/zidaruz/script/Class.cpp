#include "engine/zidaruz/script/Class.h"

#include "engine/common/RoundUp.h"
#include "engine/script/Type.h"

#include <charconv>
#include <deque>

namespace kivo::zidaruz {

namespace {

using python::GetOwnType;
using python::Raise;

// Never frees the text, because the interpreter keeps using the texts of types.
const char *Keep(std::string text) {
    static auto &texts = *new std::deque<std::string>;
    return texts.emplace_back(std::move(text)).c_str();
}

PyMethodDef Describe(const MethodEntry &method, int flags) {
    std::string doc = method.overloads->Declare();
    if (method.remark) (doc += '\n') += method.remark;
    return {method.overloads->name, method.call, METH_VARARGS | flags, Keep(std::move(doc))};
}

template <class Held>
python::TypeSpec<Held> Describe(const detail::ClassSpec &spec) {
    python::TypeSpec<Held> type{.name = Keep(std::string(spec.package.module) + "." + spec.name)};
    for (const MethodEntry &method : spec.methods)
        type.methods.entries.push_back(Describe(method, method.overloads->isStatic ? METH_STATIC : 0));
    return type;
}

ScriptClass Publish(const detail::ClassSpec &spec, PyTypeObject *type) {
    if (!type) python::RaisePending();
    AddToModule(spec.package, *type);
    return {type, Keep(std::string(spec.package.prefix) + spec.name + "_")};
}

// --- Counted classes

int RefuseInit(PyObject *self, PyObject *, PyObject *) {
    KitObject::Of(self).Detach();
    PyErr_Format(PyExc_RuntimeError, "Use %s::create() instead",
                 std::strchr(GetOwnType(Py_TYPE(self))->tp_name, '.') + 1);
    return -1;
}

// --- Single objects

struct SingleObject {};
auto &g_singleObjects = *new std::unordered_map<PyTypeObject *, PyObject *>; // never freed

// --- Values: one set of slots serves all types, by their tables of fields

struct PlacedField : Field {
    size_t offset;
};
struct ValueType : detail::ValueSpec {
    std::vector<PlacedField> placed;
};
auto &g_valueTypes = *new std::unordered_map<const PyTypeObject *, ValueType>;

const ValueType &GetValueType(const PyTypeObject *type) { return g_valueTypes.at(GetOwnType(type)); }
std::byte *GetBytes(PyObject *value) { return reinterpret_cast<std::byte *>(value + 1); }

PyObject *NewValue(PyTypeObject *type, PyObject *, PyObject *) {
    const ValueType &own = GetValueType(type);
    PyObject *self = type->tp_alloc(type, 0);
    if (self) std::memcpy(GetBytes(self), own.initial, own.size);
    return self;
}

bool ReadFields(const ValueType &type, PyObject *arguments, std::byte *value) {
    const size_t count = size_t(PyTuple_GET_SIZE(arguments));
    std::memcpy(value, type.initial, type.size);
    for (size_t i = 0; const PlacedField &field : type.placed) {
        if (i < count ? !field.set(value + field.offset, PyTuple_GET_ITEM(arguments, i)) : !field.isOptional)
            return false;
        ++i;
    }
    return count <= type.placed.size();
}

int InitValue(PyObject *self, PyObject *arguments, PyObject *keywords) {
    if (python::detail::RefuseKeywords(self, keywords)) return -1;
    auto *own = const_cast<PyTypeObject *>(GetOwnType(Py_TYPE(self)));
    const ValueType &type = GetValueType(own);
    if (PyTuple_GET_SIZE(arguments) == 1 && PyObject_TypeCheck(PyTuple_GET_ITEM(arguments, 0), own)) {
        std::memmove(GetBytes(self), GetBytes(PyTuple_GET_ITEM(arguments, 0)), type.size);
        return 0;
    }
    if (ReadFields(type, arguments, GetBytes(self))) return 0;
    PyErr_Format(PyExc_TypeError, "%s or another %s is required", own->tp_doc, own->tp_name);
    return -1;
}

PyObject *GetField(PyObject *self, void *closure) {
    const auto &field = *static_cast<const PlacedField *>(closure);
    return field.get(GetBytes(self) + field.offset);
}

int SetField(PyObject *self, PyObject *value, void *closure) {
    const auto &field = *static_cast<const PlacedField *>(closure);
    try {
        if (!value || !field.set(GetBytes(self) + field.offset, value)) python::RaiseMismatch(1, field.type);
        return 0;
    } catch (...) {
        python::SetCaughtError();
        return -1;
    }
}

PyObject *GetFields(PyObject *self) {
    std::vector<python::Ref> fields;
    for (const PlacedField &field : GetValueType(Py_TYPE(self)).placed)
        fields.push_back(python::Ref::Take(field.get(GetBytes(self) + field.offset)));
    return python::TupleOf(fields).Release();
}

PyObject *CompareValues(PyObject *self, PyObject *other, int operation) {
    const PyTypeObject *own = GetOwnType(Py_TYPE(self));
    if ((operation != Py_EQ && operation != Py_NE) || GetOwnType(Py_TYPE(other)) != own)
        return python::FromObject(Py_NotImplemented);
    return PyBool_FromLong(GetValueType(own).isEqual(GetBytes(self), GetBytes(other)) == (operation == Py_EQ));
}

// "cc.Vec2(0.1, 2)". Does not use printf, which would write "0,1" if a script has set such a locale.
PyObject *ValueToText(PyObject *self) {
    std::string text = GetOwnType(Py_TYPE(self))->tp_name;
    for (const char *separator = "("; const PlacedField &field : GetValueType(Py_TYPE(self)).placed) {
        const python::Ref number = python::Ref::Take(field.get(GetBytes(self) + field.offset));
        if (!number) return nullptr;
        char digits[32];
        const char *end =
            std::to_chars(digits, std::end(digits), PyFloat_AsDouble(number.Get()), std::chars_format::general, 7).ptr;
        (text += std::exchange(separator, ", ")).append(digits, size_t(end - digits));
    }
    return python::FromString(text + ")");
}

} // namespace

PyObject *detail::RefuseWhileStopped() { return PyErr_Format(PyExc_RuntimeError, "The UI is not running"); }

PyObject *detail::ReportDestroyedArgument(PyObject *arguments) {
    PyObject *type, *text, *traceback;
    PyErr_Fetch(&type, &text, &traceback);
    for (Py_ssize_t i = 0; text && PyString_Check(text) && i < PyTuple_GET_SIZE(arguments); ++i) {
        PyObject *value = PyTuple_GET_ITEM(arguments, i);
        if (!PyObject_TypeCheck(value, g_class<cocos2d::Ref>.type) || KitObject::Of(value).Get()) continue;
        constexpr char remark[] = "\nArgument %d (%s) was deleted. To keep it, add it to a parent or call retain()";
        PyString_ConcatAndDel(&text, PyString_FromFormat(remark, int(i) + 1, Py_TYPE(value)->tp_name));
    }
    PyErr_Restore(type, text, traceback);
    return nullptr;
}

ScriptClass detail::AddCountedClass(const ClassSpec &spec, const std::type_info &kitClass, const ScriptClass *base,
                                    std::span<const PyGetSetDef> attributes) {
    if (base && !base->type) Raise(PyExc_SystemError, "The base of %s is not bound before it", spec.name);
    python::TypeSpec<KitObject> type = Describe<KitObject>(spec);
    type.attributes.entries.assign(attributes.begin(), attributes.end());
    type.init = RefuseInit;
    type.hasDictionary = true;
    const ScriptClass bound = Publish(spec, base ? python::DeriveType(*base->type, type) : python::RegisterType(type));
    KitObject::Register(kitClass, bound.type);
    return bound;
}

ScriptClass detail::AddSingleClass(const ClassSpec &spec) {
    python::TypeSpec<SingleObject> type = Describe<SingleObject>(spec);
    type.refusal = {&PyExc_RuntimeError, Keep("Use " + std::string(spec.name) + "::getInstance() instead")};
    const ScriptClass bound = Publish(spec, python::DeriveType(PyBaseObject_Type, type));
    g_singleObjects[bound.type] = python::Checked(python::NewObject(type.name)).Release();
    return bound;
}

PyObject *detail::GetSingleObject(const ScriptClass &single) {
    return python::FromObject(g_singleObjects.at(single.type));
}

ScriptClass detail::AddValueClass(const ClassSpec &spec, ValueSpec value) {
    python::TypeSpec<SingleObject> type = Describe<SingleObject>(spec);
    ValueType own{std::move(value), {}};
    std::string call;
    for (const Field &field : own.fields) {
        own.placed.push_back(
            {field, size_t(static_cast<const char *>(field.address) - static_cast<const char *>(own.initial))});
        call += (call.empty() ? "(" : ", ") + field.name;
    }
    for (PlacedField &field : own.placed) // their addresses stay the same when the list moves
        type.attributes.entries.push_back({field.name.data(), GetField, SetField, nullptr, &field});
    type.doc = Keep(call + ")");
    type.init = InitValue;
    type.text.entry = ValueToText;
    type.parts.entries = {GetFields, InitValue};

    PyTypeObject slots{PyObject_HEAD_INIT(nullptr)};
    slots.tp_basicsize = Py_ssize_t(sizeof(PyObject) + common::RoundUp(own.size, 8));
    slots.tp_new = NewValue;
    slots.tp_richcompare = CompareValues;
    slots.tp_hash = PyObject_HashNotImplemented; // values can change
    const ScriptClass bound = Publish(spec, python::detail::CreateType(python::detail::GetLayout(type), slots));
    g_valueTypes.emplace(bound.type, std::move(own));
    return bound;
}

void BindFunctions(MethodTable<FreeFunctions> functions) {
    g_class<FreeFunctions>.prefix = kCore.prefix;
    for (const MethodEntry &function : functions) AddToModule(Describe(function, 0));
}

} // namespace kivo::zidaruz
