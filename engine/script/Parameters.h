#pragma once

#include "engine/script/Literal.h"
#include "engine/script/Value.h"

#include <optional>

// Parameters that say more than their type. A function of your own may take them; for one that is bound as it is, they
// follow it in the table, which hands it the plain values:
//
//     Method<&IScene::CreateCamera, Opt<bool>>("create_camera", "create_camera(active = False) -> camera"),
//     Property<&IModel::IsPickable, &IModel::SetPickable, Flag>("pickable"),
namespace kivo::python {

namespace detail {

// Marks what stands for the plain value in its field `value`.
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

// The slot of T, which is left alone when the caller gave nothing for it.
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

// In a catch block: turns a TypeError into `exception` with the text.
[[noreturn]] void ReplaceTypeError(PyObject *exception, const char *text);

} // namespace detail

// May be left out: Opt<float, 1.0f> length, OptText<"default"> sound.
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

// May be left out, and the function wants to know. A result without a value is None.
template <class T>
struct Value<std::optional<T>> : detail::OptionalValue<T, std::optional<T>> {
    static PyObject *Make(const std::optional<T> &value) {
        return value ? Value<T>::Make(*value) : FromObject(nullptr);
    }
};

// Is read like an attribute and has an error of its own for another type: Arg<Vector3, "Invalid dest!"> dest.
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

// First behind the function in a table: one error for whatever is wrong with the arguments, their number included.
template <Literal error, PyObject *const *exception = &PyExc_TypeError>
struct BadArguments {};

// Whatever the interpreter makes an integer, a float or a truth value of, with the interpreter's own errors.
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

// Data, which is no text: a string's bytes, or those of a buffer. Letters beyond ASCII stand for no bytes here.
struct Bytes {
    static constexpr bool kIsQualified = true;
    std::string_view value;
    operator std::string_view() const { return value; }
};
template <>
struct Value<Bytes> {
    static constexpr char kFormat[] = "O";
    // Asked for again: a later argument's script code may have changed the buffer.
    struct Slot : detail::PlainSlot<PyObject *> {
        void Check(bool) const { Get(); }
        Bytes Get() const { return Read(parsed, nullptr); }
    };
    static Bytes Read(PyObject *value, const char *error);
};

// Something to call, borrowed; null for None.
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
// The arguments with UTF-8 in the place of each unicode object that the format reads as a text; `texts` keeps that.
Ref EncodeTexts(PyObject *tuple, const char *format, Ref &texts);
// The same for those that were given by name.
Ref EncodeTexts(PyObject *dictionary, const char *const *names, const char *format, Ref &texts);
} // namespace detail

// The arguments as the interpreter passed them, for a function with more than one form. Parsing runs script code.
struct Arguments {
    PyObject *tuple;

    Py_ssize_t Count() const { return PyTuple_GET_SIZE(tuple); }
    PyObject *operator[](Py_ssize_t index) const { return PyTuple_GET_ITEM(tuple, index); }
    // As PyArg_ParseTuple, without formats in brackets; a text is UTF-8, and lives as long as this. The first raises
    // when the arguments do not fit, the second answers false.
    void Parse(const char *format, ...);
    bool TryParse(const char *format, ...);

    Ref texts = {};
};

} // namespace kivo::python
