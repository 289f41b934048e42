#pragma once

#include "engine/script/Literal.h"
#include "engine/script/Value.h"

#include <optional>

// Parameter types that say more than the type of the value. Functions that are written for scripts can use them as
// parameters. For other functions, put them behind the function in the table; the function then gets the plain values:
//
//     Method<&IScene::CreateCamera, Opt<bool>>("create_camera", "create_camera(active = False) -> camera"),
//     Property<&IModel::IsPickable, &IModel::SetPickable, Flag>("pickable"),
namespace kivo::python {

namespace detail {

// A parameter type with the plain value in its field `value`.
template <class T>
concept Qualified = T::kIsQualified;

template <class T>
T &&Unwrap(T &&plain) {
    return std::forward<T>(plain);
}
template <Qualified T>
decltype(auto) Unwrap(T &&parameter) {
    return Unwrap(std::move(parameter).value);
}

template <class V>
concept Optional = V::kIsOptional;

// The slot of T, which is not used if the caller has not passed the argument.
template <class T, class Result>
struct OptionalSlot : Value<T>::Slot {
    void Check(bool given) {
        isGiven = given;
        if (given) Value<T>::Slot::Check(true);
    }
    Result Get() { return isGiven ? Result{Value<T>::Slot::Get()} : Result(); }

    bool isGiven = false;
};
template <class T, class Result>
struct OptionalValue {
    static constexpr bool kIsOptional = true;
    static constexpr const auto &kFormat = Value<T>::kFormat;
    using Slot = OptionalSlot<T, Result>;
    static Result Convert(PyObject *value, const char *label) { return Result{Value<T>::Convert(value, label)}; }
};

struct NoFallback {};

template <class T, auto fallback>
T GetFallback() {
    if constexpr (std::is_same_v<Bare<decltype(fallback)>, NoFallback>)
        return T{};
    else if constexpr (requires { fallback.text; })
        return fallback.text;
    else
        return T{fallback};
}

// Call in a catch block. Replaces a TypeError with `exception` and this text, and rethrows any other exception.
[[noreturn]] void ReplaceTypeError(PyObject *exception, const char *text);

} // namespace detail

// An optional argument with a default value: Opt<float, 1.0f> length, OptText<"default"> sound.
template <class T, auto fallback = detail::NoFallback{}>
struct Opt {
    static constexpr bool kIsQualified = true;
    T value = detail::GetFallback<T, fallback>();
    operator T() const { return value; }
};
template <Literal text>
using OptText = Opt<const char *, text>;
template <class T, auto fallback>
struct Value<Opt<T, fallback>> : detail::OptionalValue<T, Opt<T, fallback>> {};

// An optional argument, if the function has to know whether it was passed. A result without a value becomes None.
template <class T>
struct Value<std::optional<T>> : detail::OptionalValue<T, std::optional<T>> {
    static PyObject *Make(const std::optional<T> &value) {
        return value ? Value<T>::Make(*value) : FromObject(nullptr);
    }
};

// An argument with its own error message for a wrong type: Arg<Vector3, "Invalid dest!"> dest. It is read by the rules
// for attributes.
template <class T, Literal error, PyObject *const *exception = &PyExc_TypeError>
struct Arg {
    static constexpr bool kIsQualified = true;
    using Plain = decltype(Value<T>::Read(nullptr, nullptr));
    Plain value;
    operator Plain() const { return value; }
};
template <class T, Literal error, PyObject *const *exception>
struct Value<Arg<T, error, exception>> {
    using Parameter = Arg<T, error, exception>;
    struct Reader {
        static typename Parameter::Plain Read(PyObject *value, const char *) {
            try {
                return Value<T>::Read(value, error.text);
            } catch (const ScriptException &) {
                if (*exception == PyExc_TypeError) throw;
                detail::ReplaceTypeError(*exception, error.text);
            }
        }
    };
    static constexpr char kFormat[] = "O";
    struct Slot : detail::ObjectSlot<Reader> {
        Parameter Get() { return {detail::ObjectSlot<Reader>::Get()}; }
    };
    static Parameter Read(PyObject *value, const char *) { return {Reader::Read(value, nullptr)}; }
};

// Put this first behind the function in a table, to raise the same error for anything wrong with the arguments,
// including their number.
template <Literal error, PyObject *const *exception = &PyExc_TypeError>
struct BadArguments {};

// Accepts whatever the interpreter can convert to an integer, a float or a truth value. Raises the interpreter's
// errors.
template <class T>
struct Loose {
    static constexpr bool kIsQualified = true;
    T value;
    operator T() const { return value; }
};
namespace detail {
bool ReadLooseBool(PyObject *value);
double ReadLooseFloat(PyObject *value);
long ReadLooseInt(PyObject *value);
} // namespace detail
template <class T>
struct Value<Loose<T>> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, Loose<T>>;
    static Loose<T> Read(PyObject *value, const char *) {
        if constexpr (std::is_same_v<T, bool>)
            return {detail::ReadLooseBool(value)};
        else if constexpr (std::is_floating_point_v<T>)
            return {T(detail::ReadLooseFloat(value))};
        else
            return {T(detail::ReadLooseInt(value))};
    }
};

// Binary data: the bytes of a string or a buffer. A unicode object must be ASCII.
struct Bytes {
    static constexpr bool kIsQualified = true;
    std::string_view value;
    operator std::string_view() const { return value; }
};
template <>
struct Value<Bytes> {
    static constexpr char kFormat[] = "O";
    // Get reads the buffer again, because a later argument may run script code that changes it.
    struct Slot : detail::PlainSlot<PyObject *> {
        void Check(bool) const { Get(); }
        Bytes Get() const { return Read(parsed, nullptr); }
    };
    static Bytes Read(PyObject *value, const char *error);
};

// A callable as a borrowed reference. Null for None.
struct Callable {
    static constexpr bool kIsQualified = true;
    PyObject *value;
    operator PyObject *() const { return value; }
};
template <>
struct Value<Callable> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, Callable>;
    static Callable Read(PyObject *value, const char *error);
};

namespace detail {
// Returns the arguments with UTF-8 strings in place of the unicode objects that the format reads as strings. `texts`
// owns the UTF-8 strings.
Ref EncodeTexts(PyObject *tuple, const char *format, Ref &texts);
// The same for arguments that were passed by name.
Ref EncodeTexts(PyObject *dictionary, const char *const *names, const char *format, Ref &texts);
} // namespace detail

// The arguments as the interpreter passes them, for functions with several forms. Parsing them may run script code.
struct Arguments {
    PyObject *tuple;

    Py_ssize_t Count() const { return PyTuple_GET_SIZE(tuple); }
    PyObject *operator[](Py_ssize_t index) const { return PyTuple_GET_ITEM(tuple, index); }
    // Like PyArg_ParseTuple, but without formats in parentheses. Strings are UTF-8, and exist as long as this object.
    // If the arguments do not fit, Parse raises, and TryParse returns false.
    void Parse(const char *format, ...);
    bool TryParse(const char *format, ...);

    Ref texts = {};
};

} // namespace kivo::python
