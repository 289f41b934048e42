#pragma once

#include "engine/script/Bind.h"

#include <new>
#include <span>

// Script types over C++ values. One table each for methods and attributes, one record for the type:
//
//     template <> struct Value<math3d::Vector3> : InstanceValue<math3d::Vector3> {}; // in the type's header
//
//     constexpr PyMethodDef kMethods[] = {
//         Method<&Vector3::Dot>("dot", "dot(v) -> float"),
//         Method<Normalize>("normalize", "normalize(f = 1.0)"), // void Normalize(Vector3 &self, Opt<float, 1.0f> f)
//     };
//     constexpr PyGetSetDef kAttributes[] = {
//         Field<&Vector3::x>("x"),
//         ReadOnly<&Vector3::Length>("length"),
//         Property<&ISpaceNode::GetName, SetName>("name", "Invalid value for the name"),
//     };
//     RegisterType<Vector3>({.name = "math3d.vector", .doc = "vector(x, y, z)", .methods = kMethods,
//                            .attributes = kAttributes, .init = Init<Construct>, .text = Slot<ToText>});
//
// Each script object holds a T, made by its default constructor and destroyed with the object. A type that stands for
// an engine object holds a pointer with the right release; the engine class's own operations then go into the tables as
// they are, once a Receiver tells how to get from the script object to the engine's:
//
//     template <> struct Receiver<ISpaceNode> {
//         static ISpaceNode &Get(PyObject *self, Use use) { ... or Raise(PyExc_RuntimeError, "..."); }
//     };
namespace kivo::python {

// The type object of T; null until its module has registered it.
template <class T>
inline PyTypeObject *g_type = nullptr;

namespace detail {
template <class T>
PyObject *NewEntry(PyTypeObject *type, PyObject *, PyObject *);
} // namespace detail

// A script object that holds a T.
template <class T>
struct Instance {
    PyObject head;
    T value;

    static T &Of(PyObject *self) { return reinterpret_cast<Instance *>(self)->value; }
    // Of the type or one derived from it; null is not.
    static bool Check(PyObject *object) { return object && g_type<T> && PyObject_TypeCheck(object, g_type<T>); }
    static Ref Make(T value) {
        Ref object = Checked(detail::NewEntry<T>(g_type<T>, nullptr, nullptr));
        Of(object.Get()) = std::move(value);
        return object;
    }
};

namespace detail {

[[noreturn]] void RaiseWrongType(const PyTypeObject *wanted, const char *error);

template <class T>
struct InstanceSlot : PlainSlot<PyObject *> {
    void Check() const {
        if (!Instance<T>::Check(parsed)) RaiseWrongType(g_type<T>, nullptr);
    }
    T &Get() const { return Instance<T>::Of(parsed); }
};

} // namespace detail

// Makes T a type of values in scripts: arguments are references to the value inside the script object, results are new
// objects. Anything else raises TypeError "a math3d.vector is required!", by the type's name.
template <class T>
struct InstanceValue {
    static constexpr char kFormat[] = "O";
    using Slot = detail::InstanceSlot<T>;
    static PyObject *Make(const T &value) { return Instance<T>::Make(value).Release(); }
    static T &Read(PyObject *value, const char *error) {
        if (!Instance<T>::Check(value)) detail::RaiseWrongType(g_type<T>, error);
        return Instance<T>::Of(value);
    }
};

template <class T>
struct Receiver {
    static T &Get(PyObject *self, Use) { return Instance<T>::Of(self); }
};

namespace detail {

template <auto function>
PyObject *GetterEntry(PyObject *self, void *) {
    using S = Signature<decltype(function)>;
    try {
        auto &&object = Receiver<typename S::Self>::Get(self, Use::Getter);
        if constexpr (std::is_member_object_pointer_v<decltype(function)>)
            return MakeValue(object.*function).Release();
        else
            return CallOn<function>(object, nullptr);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

void RequireValue(PyObject *value); // raises for a deletion

template <auto function>
int SetterEntry(PyObject *self, PyObject *value, void *error) {
    using S = Signature<decltype(function)>;
    try {
        RequireValue(value);
        auto &&object = Receiver<typename S::Self>::Get(self, Use::Setter);
        const char *text = static_cast<const char *>(error);
        if constexpr (std::is_member_object_pointer_v<decltype(function)>)
            object.*function = Value<typename S::Result>::Read(value, text);
        else
            Apply<function>(object, Value<Bare<typename S::Rest::First>>::Read(value, text));
        return 0;
    } catch (...) {
        SetCaughtError();
        return -1;
    }
}

template <auto function>
int InitEntry(PyObject *self, PyObject *arguments, PyObject *) {
    PyObject *none = MethodEntry<function>(self, arguments);
    Py_XDECREF(none);
    return none ? 0 : -1;
}

template <auto function>
PyObject *SlotEntry(PyObject *self) {
    return MethodEntry<function>(self, nullptr);
}

template <auto function>
struct OperatorEntry;
template <class R, class A, class B, R (*function)(A, B)>
struct OperatorEntry<function> {
    static PyObject *Call(PyObject *a, PyObject *b) {
        try {
            return MakeValue(function(Value<Bare<A>>::Read(a, nullptr), Value<Bare<B>>::Read(b, nullptr))).Release();
        } catch (...) {
            SetCaughtError();
            return nullptr;
        }
    }
};

template <auto function>
struct NumberSlotEntry;
template <class R, class T, class... A, R (*function)(T, A...)>
struct NumberSlotEntry<function> {
    static R Call(PyObject *self, A... operands) {
        try {
            return function(Receiver<Bare<T>>::Get(self, Use::Method), operands...);
        } catch (...) {
            SetCaughtError();
            return -1;
        }
    }
};

template <class T>
PyObject *NewEntry(PyTypeObject *type, PyObject *, PyObject *) {
    PyObject *self = type->tp_alloc(type, 0);
    if (self) new (&Instance<T>::Of(self)) T();
    return self;
}

template <class T>
void DeallocEntry(PyObject *self) {
    if (PyType_IS_GC(Py_TYPE(self))) PyObject_GC_UnTrack(self);
    Instance<T>::Of(self).~T();
    Py_TYPE(self)->tp_free(self);
}

} // namespace detail

// Entries of a type's table of methods.
template <auto function>
constexpr PyMethodDef Method(const char *name, const char *doc) {
    return {name, detail::MethodEntry<function>, detail::Signature<decltype(function)>::Rest::kFlags, doc};
}
template <auto function>
constexpr PyMethodDef StaticMethod(const char *name, const char *doc) {
    PyMethodDef entry = Function<function>(name, doc);
    entry.ml_flags |= METH_STATIC;
    return entry;
}

// Entries of a type's table of attributes. `error` is the text of the TypeError for a value of another type.
template <auto get, auto set>
constexpr PyGetSetDef Property(const char *name, const char *error = nullptr) {
    return {const_cast<char *>(name), detail::GetterEntry<get>, detail::SetterEntry<set>, nullptr,
            const_cast<char *>(error)};
}
template <auto member>
constexpr PyGetSetDef Field(const char *name, const char *error = nullptr) {
    return Property<member, member>(name, error);
}
template <auto get>
constexpr PyGetSetDef ReadOnly(const char *name) {
    return {const_cast<char *>(name), detail::GetterEntry<get>, nullptr, nullptr, nullptr};
}
template <auto set>
constexpr PyGetSetDef WriteOnly(const char *name, const char *error = nullptr) {
    return {const_cast<char *>(name), nullptr, detail::SetterEntry<set>, nullptr, const_cast<char *>(error)};
}

// void (T &self, parameters...), for TypeSpec::init.
template <auto function>
inline constexpr initproc Init = detail::InitEntry<function>;
// For every slot of a type that takes nothing but the object: texts, signs, iterators.
template <auto function>
inline constexpr unaryfunc Slot = detail::SlotEntry<function>;
// For slots that answer a number and fail with -1: lengths, tests, assignments to items. The function has the slot's
// own operands behind the T.
template <auto function>
inline constexpr auto NumberSlot = detail::NumberSlotEntry<function>::Call;
// For the slots of operators with two operands; each is read as the function's parameter says.
template <auto function>
inline constexpr binaryfunc Operator = detail::OperatorEntry<function>::Call;

// The exception for scripts that try to make an object which only the engine makes.
struct Refusal {
    PyObject *const *exception = nullptr;
    const char *text = nullptr;
};

struct TypeSpec {
    const char *name; // with the module's: "math3d.vector"
    const char *doc = nullptr;
    std::span<const PyMethodDef> methods{};
    std::span<const PyGetSetDef> attributes{};
    initproc init = nullptr; // without one scripts make objects with T's defaults
    Refusal refusal{};       // {&PyExc_TypeError, "..."}: they make none
    reprfunc text = nullptr; // what str() and repr() give
    bool isSubclassable = true;
    PyTypeObject *base = nullptr;
    void (*finish)(PyTypeObject &type) = nullptr; // sets any other slot of the type before it is readied
};

// By a type's name ("math3d.vector"): the type, or null; a new object with the type's defaults, or null with an error.
PyTypeObject *FindType(const char *name);
PyObject *NewObject(const char *typeName);

namespace detail {
void FillType(PyTypeObject &type, const TypeSpec &spec);
PyTypeObject *CreateType(const TypeSpec &spec, PyTypeObject slots);
} // namespace detail

// Makes the type, once. Null, with the interpreter's error set, when the interpreter refuses it.
template <class T>
PyTypeObject *RegisterType(const TypeSpec &spec) {
    static_assert(alignof(T) <= 8, "The interpreter's objects lie at multiples of 8; hold a pointer instead");
    PyTypeObject slots{PyObject_HEAD_INIT(nullptr)};
    slots.tp_basicsize = sizeof(Instance<T>);
    slots.tp_new = detail::NewEntry<T>;
    slots.tp_dealloc = detail::DeallocEntry<T>;
    return g_type<T> = detail::CreateType(spec, slots);
}

} // namespace kivo::python
