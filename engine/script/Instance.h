#pragma once

#include "engine/script/Value.h"

#include <new>

namespace kivo::python {

// The type object of T; null until its module has registered it.
template <class T>
inline PyTypeObject *g_type = nullptr;

namespace detail {

template <class T>
PyObject *NewEntry(PyTypeObject *type, PyObject *, PyObject *) {
    PyObject *self = type->tp_alloc(type, 0);
    if (self) new (self + 1) T();
    return self;
}

[[noreturn]] void RaiseWrongType(const PyTypeObject *wanted, const char *error);
[[noreturn]] void RaiseUnregistered();

} // namespace detail

// A script object that holds a T right behind the interpreter's header, or that is a T itself (PyObjectPlus.h).
template <class T>
struct Instance {
    static T &Of(PyObject *self) {
        if constexpr (std::is_base_of_v<PyObject, T>)
            return *static_cast<T *>(self);
        else
            return *reinterpret_cast<T *>(self + 1);
    }
    // Returns the script object that contains `held`, as a borrowed reference. Only for a value inside a script object,
    // such as the receiver of a method.
    static PyObject *ObjectOf(const T &held) { return reinterpret_cast<PyObject *>(const_cast<T *>(&held)) - 1; }
    // Like ObjectOf, but returns a new reference, for engine code that has a pointer to the value. Empty if the object
    // is being destroyed: it may still be waiting for the main thread, but must not be revived.
    static Ref ShareOf(const T &held) {
        PyObject *object = ObjectOf(held);
        return Py_REFCNT(object) > 0 ? Ref::Share(object) : Ref();
    }
    // Whether the object is of T's type or of a derived one. False for null.
    static bool Check(PyObject *object) { return object && g_type<T> && PyObject_TypeCheck(object, g_type<T>); }

    // Creates an object with T's default values. Does not run the type's initializer.
    static Ref New() {
        if (!g_type<T>) detail::RaiseUnregistered();
        return Checked(detail::NewEntry<T>(g_type<T>, nullptr, nullptr));
    }
    static Ref Make(T value) {
        Ref object = New();
        Of(object.Get()) = std::move(value);
        return object;
    }
};

// Makes T a plain value in scripts: arguments are references to the value inside the script object, results are new
// objects. An argument of another type raises TypeError "a math3d.vector is required!", with the type's name.
//
//     template <> struct Value<math3d::Vector3> : InstanceValue<math3d::Vector3> {};
template <class T>
struct InstanceValue {
    static constexpr char kFormat[] = "O";
    struct Slot : detail::PlainSlot<PyObject *> {
        void Check(bool) const { Read(parsed, nullptr); }
        T &Get() const { return Instance<T>::Of(parsed); }
    };
    // Not inlined: a copy in every bound function would only cost the compiler time.
    [[gnu::noinline]] static PyObject *Make(const T &value) { return Instance<T>::Make(value).Release(); }
    [[gnu::noinline]] static T &Read(PyObject *value, const char *error) {
        if (!Instance<T>::Check(value)) detail::RaiseWrongType(g_type<T>, error);
        return Instance<T>::Of(value);
    }
};

} // namespace kivo::python
