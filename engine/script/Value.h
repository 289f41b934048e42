#pragma once

#include "engine/script/Conversions.h"
#include "engine/script/Raise.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

// Converts C++ types to script values and back. Bindings use a Value<T> for every parameter, result and attribute. This
// file contains numbers, strings and plain objects, Parameters.h optional arguments and other ways to read them, and
// Containers.h lists and tuples. To add a type, write one line: InstanceValue (Instance.h) or NativeValue (Receiver.h).
//
// A Value<T> has these members, as far as they are needed:
//     kFormat                 its letters in the interpreter's argument formats
//     Slot                    where the argument parser puts it
//         Fill(next)          hands out the addresses that the parser writes to
//         Check(isGiven)      raises when the parsed object will not do; may run script code
//         Get()               the argument; runs no script code
//     Make(value)             a new reference
//     Read(object, error)     an attribute's value; raises a TypeError with the text, or its own when that is null
//     Convert(object, label)  the same by the lenient rules of Conversions.h, whose errors begin with the label
namespace kivo::python {

template <class T>
struct Value {
    static_assert(!std::is_same_v<T, T>, "Scripts do not know this type: include the header that has its Value<T>");
};

// A string from a script: the bytes of a string, or a unicode object as UTF-8. Keeps the bytes alive. Null for any
// other object, or for null. For functions that check their arguments themselves:
//
//     if (const ScriptText path{source}) return LoadFile(path);
class ScriptText {
public:
    ScriptText() = default;
    explicit ScriptText(PyObject *object);

    const char *Get() const { return string_ ? PyString_AS_STRING(string_.Get()) : nullptr; }
    operator const char *() const { return Get(); }
    operator std::string_view() const { return {Get(), string_ ? size_t(PyString_GET_SIZE(string_.Get())) : 0}; }

private:
    Ref string_;
};

namespace detail {

template <class T>
using Bare = std::remove_cvref_t<T>;

// A parsed number or pointer.
template <class T, class Parsed = T>
struct PlainSlot {
    void Fill(void **&next) { *next++ = &parsed; }
    void Check(bool) const {}
    T Get() const { return T(parsed); }

    Parsed parsed{};
};

template <class T>
struct TextSlot {
    void Fill(void **&next) {
        *next++ = &text;
        *next++ = &length;
    }
    void Check(bool) const {}
    T Get() const { return {text, size_t(length)}; }

    const char *text = nullptr;
    Py_ssize_t length = 0;
};

// An object that Reader::Read converts.
template <class Reader, class Result = decltype(Reader::Read(nullptr, nullptr))>
struct ObjectSlot : PlainSlot<PyObject *> {
    void Check(bool) { value = Reader::Read(parsed, nullptr); }
    Result Get() { return std::move(value); }

    Result value{};
};
// If the result points into the object, Get reads it again, because a later argument may run script code that destroys
// it.
template <class Reader, class Result>
requires std::is_reference_v<Result> || std::is_pointer_v<Result>
struct ObjectSlot<Reader, Result> : PlainSlot<PyObject *> {
    void Check(bool) const { Get(); }
    Result Get() const { return Reader::Read(parsed, nullptr); }
};

// Raises a TypeError unless `isRight`, with the text `error`, or with `fallback` if `error` is null.
void RequireType(bool isRight, const char *error, const char *fallback);

double ReadFloat(PyObject *value, const char *error);
int32_t ReadInt(PyObject *value, const char *error);
uint32_t ReadUInt(PyObject *value, const char *error);
uint64_t ReadBits(PyObject *value, const char *error);
bool ReadBool(PyObject *value, const char *error);
ScriptText ReadText(PyObject *value, const char *error);
std::u16string ReadWideString(PyObject *value, const char *error);

template <class T>
T Convert(int (*convert)(PyObject *, T &, const char *), PyObject *value, const char *label) {
    T result{};
    Checked(convert(value, result, label));
    return result;
}

// The parser's letter for an integer type.
template <class T>
consteval char GetIntegerLetter() {
    constexpr bool isSigned = std::is_signed_v<T>;
    if (sizeof(T) == 1) return 'B';
    if (sizeof(T) == 2) return isSigned ? 'h' : 'H';
    if (sizeof(T) == 4) return isSigned ? 'i' : 'I';
    return isSigned ? 'L' : 'K';
}

} // namespace detail

// Unsigned and one-byte arguments are truncated without a range check. A result that fits int32_t is an int, otherwise
// a long; see also Long. An attribute accepts an int, and also a long if its type has values that need one.
template <class T>
requires std::is_integral_v<T>
struct Value<T> {
    static constexpr char kFormat[] = {detail::GetIntegerLetter<T>(), '\0'};
    using Slot = detail::PlainSlot<T>;
    static PyObject *Make(T value) {
        if (value > T() ? uint64_t(value) <= INT32_MAX : int64_t(value) >= INT32_MIN)
            return PyInt_FromLong(long(value));
        return std::is_signed_v<T> ? PyLong_FromLongLong(int64_t(value)) : PyLong_FromUnsignedLongLong(uint64_t(value));
    }
    static T Read(PyObject *value, const char *error) {
        if constexpr (sizeof(T) == 8) return T(detail::ReadBits(value, error));
        return std::is_same_v<T, uint32_t> ? T(detail::ReadUInt(value, error)) : T(detail::ReadInt(value, error));
    }
    static T Convert(PyObject *value, const char *label) {
        return std::is_signed_v<T> ? T(detail::Convert(ToInt, value, label)) : T(detail::Convert(ToUInt, value, label));
    }
};
// Scripts may pass any number, so check it before you use it as an index.
template <class Enum>
requires std::is_enum_v<Enum>
struct Value<Enum> {
    static constexpr char kFormat[] = "i";
    using Slot = detail::PlainSlot<Enum, int>;
    static PyObject *Make(Enum value) { return PyInt_FromLong(long(value)); }
    static Enum Read(PyObject *value, const char *error) { return Enum(detail::ReadInt(value, error)); }
    static Enum Convert(PyObject *value, const char *label) { return Enum(detail::Convert(ToInt, value, label)); }
};
template <class T>
requires std::is_same_v<T, float> || std::is_same_v<T, double>
struct Value<T> {
    static constexpr char kFormat[] = {std::is_same_v<T, float> ? 'f' : 'd', '\0'};
    using Slot = detail::PlainSlot<T>;
    static PyObject *Make(T value) { return PyFloat_FromDouble(value); }
    static T Read(PyObject *value, const char *error) { return T(detail::ReadFloat(value, error)); }
    static T Convert(PyObject *value, const char *label) { return T(detail::Convert(ToDouble, value, label)); }
};
// An argument accepts any integer from 0 to 255, an attribute only True and False. See also Flag and Loose.
template <>
struct Value<bool> {
    static constexpr char kFormat[] = "b";
    using Slot = detail::PlainSlot<bool, unsigned char>;
    static PyObject *Make(bool value) { return PyBool_FromLong(value); }
    static bool Read(PyObject *value, const char *error) { return detail::ReadBool(value, error); }
    static bool Convert(PyObject *value, const char *label) { return detail::Convert(ToBool, value, label); }
};

// A result that is always a long in scripts, even if it is small.
struct Long {
    int64_t value;
};
template <>
struct Value<Long> {
    static PyObject *Make(Long number) { return PyLong_FromLongLong(number.value); }
};

// Strings are UTF-8: the bytes of a string, unchanged, or an encoded unicode object. A const char * argument contains
// no zero bytes, a string_view may contain some. Both are valid during the call. A null result becomes None. For binary
// data, see Bytes.
template <>
struct Value<const char *> {
    static constexpr char kFormat[] = "s";
    using Slot = detail::PlainSlot<const char *>;
    static PyObject *Make(const char *text) { return text ? PyString_FromString(text) : FromObject(nullptr); }
    static ScriptText Read(PyObject *value, const char *error) { return detail::ReadText(value, error); }
};
template <>
struct Value<char *> : Value<const char *> {};
template <>
struct Value<std::string_view> {
    static constexpr char kFormat[] = "s#";
    using Slot = detail::TextSlot<std::string_view>;
    static PyObject *Make(std::string_view text) { return FromString(text); }
    static ScriptText Read(PyObject *value, const char *error) { return detail::ReadText(value, error); }
};
template <>
struct Value<std::string> : Value<std::string_view> {
    using Slot = detail::TextSlot<std::string>;
    static std::string Read(PyObject *value, const char *error) {
        return std::string(std::string_view(detail::ReadText(value, error)));
    }
    static std::string Convert(PyObject *value, const char *label) { return detail::Convert(ToString, value, label); }
};
// UTF-16 strings are unicode objects in scripts. An argument may also be a UTF-8 string.
template <>
struct Value<std::u16string_view> {
    static constexpr char kFormat[] = "O";
    static PyObject *Make(std::u16string_view text) { return FromWString(text); }
};
template <>
struct Value<std::u16string> : Value<std::u16string_view> {
    static std::u16string Read(PyObject *value, const char *error) { return detail::ReadWideString(value, error); }
    static std::u16string Convert(PyObject *value, const char *label) {
        return detail::Convert(ToWString, value, label);
    }
    using Slot = detail::ObjectSlot<Value, std::u16string>;
};

// Any object: borrowed as an argument, a new reference (or null with the interpreter's error set) as a result.
template <>
struct Value<PyObject *> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::PlainSlot<PyObject *>;
    static PyObject *Make(PyObject *object) { return object; }
    static PyObject *Read(PyObject *value, const char *) { return value; }
};
// Any object, for functions that keep it. None becomes an empty Ref, and the other way round.
template <>
struct Value<Ref> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, Ref>;
    static PyObject *Make(Ref object) { return object || PyErr_Occurred() ? object.Release() : FromObject(nullptr); }
    static Ref Read(PyObject *value, const char *) { return Ref::Share(value == Py_None ? nullptr : value); }
    static Ref Convert(PyObject *value, const char *) { return Read(value, nullptr); }
};

// An object or None, for all classes that scripts know. None becomes null, and the other way round.
template <class T>
requires std::is_class_v<T>
struct Value<T *> {
    using Object = Value<std::remove_const_t<T>>;
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, T *>;
    static PyObject *Make(T *object) { return object ? Object::Make(*object) : FromObject(nullptr); }
    static T *Read(PyObject *value, const char *error) {
        return value == Py_None ? nullptr : &Object::Read(value, error);
    }
};

template <class T>
Ref MakeValue(T &&value) {
    return Checked(Value<std::decay_t<T>>::Make(std::forward<T>(value)));
}

// A tuple of values, for functions with several results.
template <class... T>
Ref MakeTuple(const T &...values) {
    Ref tuple = Checked(PyTuple_New(sizeof...(T)));
    [[maybe_unused]] Py_ssize_t index = 0;
    (PyTuple_SET_ITEM(tuple.Get(), index++, MakeValue(values).Release()), ...);
    return tuple;
}

// Converts an object by the rules for an attribute of type T. For functions that check their arguments themselves.
template <class T>
decltype(auto) ReadValue(PyObject *value, const char *error = nullptr) {
    return Value<T>::Read(value, error);
}

} // namespace kivo::python
