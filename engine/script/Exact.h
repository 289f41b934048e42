#pragma once

#include "engine/script/Instance.h"

#include <limits>
#include <typeinfo>
#include <vector>

// Tests whether an argument fits a type, to select the overload to call (Overloads.h).
//
// An Exact<T> holds one argument during a call. It has
//     bool Take(object)    whether the object is a T; runs no script code and leaves no exception
//     Get()                the argument
namespace kivo::python {

// An object of the script type that holds a T. Nothing fits until that type is registered.
template <class T>
struct Exact {
    bool Take(PyObject *object) { return (value = Instance<T>::Check(object) ? &Instance<T>::Of(object) : nullptr); }
    const T &Get() const { return *value; }

    const T *value = nullptr;
};

namespace detail {
bool TakeInteger(PyObject *object, int64_t lowest, int64_t highest, int64_t &value);
bool TakeNumber(PyObject *object, double &value);
} // namespace detail

// True or False.
template <>
struct Exact<bool> {
    bool Take(PyObject *object) {
        value = object == Py_True;
        return PyBool_Check(object);
    }
    bool Get() const { return value; }

    bool value = false;
};

// An int or a long within the type's range.
template <class T>
requires std::is_integral_v<T>
struct Exact<T> {
    bool Take(PyObject *object) {
        using Limits = std::numeric_limits<T>;
        return detail::TakeInteger(object, Limits::min(), Limits::digits < 64 ? Limits::max() : INT64_MAX, value);
    }
    T Get() const { return T(value); }

    int64_t value = 0;
};

// A float, an int or a long.
template <class T>
requires std::is_floating_point_v<T>
struct Exact<T> {
    bool Take(PyObject *object) { return detail::TakeNumber(object, value); }
    T Get() const { return T(value); }

    double value = 0;
};

// The values that scripts may pass for an enumeration, set when its constants are registered.
template <class Enum>
inline auto &g_enumerators = *new std::vector<long>;

template <class Enum>
requires std::is_enum_v<Enum>
struct Exact<Enum> {
    bool Take(PyObject *object) {
        if (!detail::TakeInteger(object, INT64_MIN, INT64_MAX, value)) return false;
        for (long known : g_enumerators<Enum>)
            if (known == value) return true;
        return false;
    }
    Enum Get() const { return Enum(value); }

    int64_t value = 0;
};

// A string's bytes, or a unicode object as UTF-8.
template <>
struct Exact<std::string> {
    bool Take(PyObject *object);
    const std::string &Get() const { return value; }

    std::string value;
};
template <>
struct Exact<std::string_view> : Exact<std::string> {};
template <>
struct Exact<const char *> : Exact<std::string> {
    const char *Get() const { return value.c_str(); }
};

// Any object, borrowed.
template <>
struct Exact<PyObject *> {
    bool Take(PyObject *object) { return (value = object); }
    PyObject *Get() const { return value; }

    PyObject *value = nullptr;
};

// A list or a tuple whose items all fit.
template <class T>
struct Exact<std::vector<T>> {
    bool Take(PyObject *object) {
        if (!PyList_Check(object) && !PyTuple_Check(object)) return false;
        for (Py_ssize_t i = 0; i < PySequence_Fast_GET_SIZE(object); ++i) {
            if (!items.emplace_back().Take(PySequence_Fast_GET_ITEM(object, i))) return false;
            value.push_back(items.back().Get());
        }
        return true;
    }
    const std::vector<T> &Get() const { return value; }

    std::vector<Exact<T>> items; // may own data to which `value` points
    std::vector<T> value;
};

// Errors and documentation show a type by its C++ name, unless it has an alias here.
template <class T>
inline constexpr const char *kTypeAlias = nullptr;

struct TypeName {
    const std::type_info *type;
    const char *alias;

    // "std::vector<cocos2d::Node*>"
    std::string ToString() const;
};
template <class T>
inline constexpr TypeName kTypeName{&typeid(T), kTypeAlias<T>};

// RuntimeError "cannot convert argument 1 to int". The position counts from 1.
[[noreturn]] void RaiseMismatch(size_t position, const TypeName &type);

// Converts an object, for functions that check their arguments themselves. Not for types that point into the Exact,
// such as const char *.
template <class T>
T TakeExactly(PyObject *object, size_t position = 1) {
    Exact<T> place;
    if (!object || !place.Take(object)) RaiseMismatch(position, kTypeName<T>);
    return place.Get();
}

} // namespace kivo::python
