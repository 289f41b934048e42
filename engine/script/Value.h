#pragma once

#include "engine/script/Raise.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

// How a C++ type crosses into scripts and back. Bindings look here for every parameter, result and attribute. A type of
// your own joins in with one line (engine/script/Type.h):
//
//     template <> struct Value<math3d::Vector3> : InstanceValue<math3d::Vector3> {};
//
// A Value<T> has:
//     kFormat          its letters in the interpreter's argument formats
//     Slot             where the argument parser puts it; made from nothing or from a default value
//         Fill(next)   hands out the addresses that the parser writes to
//         Check()      raises when the parsed object will not do
//         Get()        the argument
//     Make(value)      a new reference
//     Read(object, error)   one attribute's value; raises a TypeError with the text, or its own when that is null
namespace kivo::python {

template <class T>
struct Value;

namespace detail {

// A parsed number or pointer.
template <class T, class Parsed = T>
struct PlainSlot {
    PlainSlot() = default;
    explicit PlainSlot(T value) : parsed(Parsed(value)) {}
    void Fill(void **&next) { *next++ = &parsed; }
    void Check() const {}
    T Get() const { return T(parsed); }

    Parsed parsed{};
};

struct TextSlot {
    TextSlot() = default;
    explicit TextSlot(std::string_view value) : text(value.data()), length(Py_ssize_t(value.size())) {}
    void Fill(void **&next) {
        *next++ = &text;
        *next++ = &length;
    }
    void Check() const {}
    std::string_view Get() const { return {text, size_t(length)}; }

    const char *text = nullptr;
    Py_ssize_t length = 0;
};

float ReadFloat(PyObject *value, const char *error);
int32_t ReadInt(PyObject *value, const char *error);
uint32_t ReadUInt(PyObject *value, const char *error);
bool ReadBool(PyObject *value, const char *error);
std::string_view ReadString(PyObject *value, const char *error);

} // namespace detail

template <>
struct Value<int32_t> {
    static constexpr char kFormat[] = "i";
    using Slot = detail::PlainSlot<int32_t>;
    static PyObject *Make(int32_t value) { return PyInt_FromLong(value); }
    static int32_t Read(PyObject *value, const char *error) { return detail::ReadInt(value, error); }
};
// Parsed without a range check, as "I" is.
template <>
struct Value<uint32_t> {
    static constexpr char kFormat[] = "I";
    using Slot = detail::PlainSlot<uint32_t>;
    static PyObject *Make(uint32_t value) {
        return value <= 0x7FFFFFFF ? PyInt_FromLong(value) : PyLong_FromUnsignedLong(value);
    }
    static uint32_t Read(PyObject *value, const char *error) { return detail::ReadUInt(value, error); }
};
template <class Enum>
requires std::is_enum_v<Enum>
struct Value<Enum> {
    static constexpr char kFormat[] = "i";
    using Slot = detail::PlainSlot<Enum, int>;
    static PyObject *Make(Enum value) { return PyInt_FromLong(long(value)); }
    static Enum Read(PyObject *value, const char *error) { return Enum(detail::ReadInt(value, error)); }
};
template <>
struct Value<float> {
    static constexpr char kFormat[] = "f";
    using Slot = detail::PlainSlot<float>;
    static PyObject *Make(float value) { return PyFloat_FromDouble(value); }
    static float Read(PyObject *value, const char *error) { return detail::ReadFloat(value, error); }
};
template <>
struct Value<double> {
    static constexpr char kFormat[] = "d";
    using Slot = detail::PlainSlot<double>;
    static PyObject *Make(double value) { return PyFloat_FromDouble(value); }
};
// An argument is any small integer; see also IsTrue.
template <>
struct Value<bool> {
    static constexpr char kFormat[] = "b";
    using Slot = detail::PlainSlot<bool, unsigned char>;
    static PyObject *Make(bool value) { return PyBool_FromLong(value); }
    static bool Read(PyObject *value, const char *error) { return detail::ReadBool(value, error); }
};

// Texts are bytes. An argument of type const char * has no zero byte inside, a view may have some; both live as long as
// the call.
template <>
struct Value<const char *> {
    static constexpr char kFormat[] = "s";
    using Slot = detail::PlainSlot<const char *>;
    static PyObject *Make(const char *text) { return PyString_FromString(text); }
    static const char *Read(PyObject *value, const char *error) { return detail::ReadString(value, error).data(); }
};
template <>
struct Value<std::string_view> {
    static constexpr char kFormat[] = "s#";
    using Slot = detail::TextSlot;
    static PyObject *Make(std::string_view text) {
        return PyString_FromStringAndSize(text.data(), Py_ssize_t(text.size()));
    }
    static std::string_view Read(PyObject *value, const char *error) { return detail::ReadString(value, error); }
};
template <>
struct Value<std::string> : Value<std::string_view> {
    struct Slot : detail::TextSlot {
        std::string Get() const { return {text, size_t(length)}; }
    };
};

// Any object: borrowed as an argument, a new reference (or null with the interpreter's error set) as a result.
template <>
struct Value<PyObject *> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::PlainSlot<PyObject *>;
    static PyObject *Make(PyObject *object) { return object; }
    static PyObject *Read(PyObject *value, const char *) { return value; }
};
template <>
struct Value<Ref> {
    static PyObject *Make(Ref object) { return object.Release(); }
};

// A parameter that the caller may leave out: Opt<float, 1.0f> length.
template <class T, auto fallback = T{}>
struct Opt {
    T value = fallback;
    operator T() const { return value; }
};
template <class T, auto fallback>
struct Value<Opt<T, fallback>> {
    static constexpr bool kIsOptional = true;
    static constexpr const auto &kFormat = Value<T>::kFormat;
    struct Slot : Value<T>::Slot {
        Slot() : Value<T>::Slot(T(fallback)) {}
        Opt<T, fallback> Get() const { return {Value<T>::Slot::Get()}; }
    };
};

// A flag that only the object True sets; anything else, 1 included, clears it.
struct IsTrue {
    bool value;
    operator bool() const { return value; }
};
template <>
struct Value<IsTrue> {
    static constexpr char kFormat[] = "O";
    struct Slot : detail::PlainSlot<PyObject *> {
        IsTrue Get() const { return {parsed == Py_True}; }
    };
    static IsTrue Read(PyObject *value, const char *) { return {value == Py_True}; }
};

// A result that is a long in scripts, also when it is small.
struct Long {
    int64_t value;
};
template <>
struct Value<Long> {
    static PyObject *Make(Long number) { return PyLong_FromLongLong(number.value); }
};

template <class T>
Ref MakeValue(const T &value) {
    return Checked(Value<std::decay_t<const T>>::Make(value));
}

// A tuple of values, for functions with several results.
template <class... T>
Ref MakeTuple(const T &...values) {
    Ref tuple = Checked(PyTuple_New(sizeof...(T)));
    Py_ssize_t index = 0;
    (PyTuple_SET_ITEM(tuple.Get(), index++, MakeValue(values).Release()), ...);
    return tuple;
}

} // namespace kivo::python
