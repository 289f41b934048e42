#pragma once

#include "engine/script/Call.h"
#include "engine/script/Exact.h"

#include <span>

// Methods with several forms (overloads), which their error messages list (docs/bindings.md). A form is a member
// function, or a function that takes the receiver first. The first form that fits the arguments is called; each one
// that does not fit costs a few comparisons. Arguments are read by Exact.h, results are converted by Value.h.
//
//     kOverloads<Node, "setScale", Pick<float>(&Node::setScale), Pick<float, float>(&Node::setScale)>
//     kOverloads<Node, "removeChild", Defaults<&Node::removeChild, true>>
//     kOverloads<void, "create", &Node::create>
namespace kivo::python {

namespace detail {

template <class... A>
struct Picker {
    template <class R, class T>
    consteval auto operator()(R (T::*function)(A...)) const {
        return function;
    }
    template <class R, class T>
    consteval auto operator()(R (T::*function)(A...) const) const {
        return function;
    }
    template <class R>
    consteval auto operator()(R (*function)(A...)) const {
        return function;
    }
};

template <auto function, auto... values>
struct WithDefaults {};

} // namespace detail

// Selects one of several C++ functions with the same name by its parameters: Pick<const Vec2 &>(&Node::setPosition).
template <class... A>
inline constexpr detail::Picker<A...> Pick;

// A form whose last parameters are optional, with their default values. Write a string as Literal("1").
template <auto function, auto... values>
inline constexpr detail::WithDefaults<function, values...> Defaults;

struct Form {
    static constexpr size_t kMaxCount = 16;

    // Returns the result as a new reference. If an argument does not fit, returns null without a call, and `mismatch`
    // is the position of that argument.
    PyObject *(*attempt)(void *receiver, PyObject *const *arguments, size_t &mismatch);
    std::span<const TypeName> types; // of the result, then of the parameters
    size_t optionalCount = 0;
    Ref (*makeDefaults)() = nullptr; // returns a tuple with optionalCount values

    constexpr size_t GetCount() const { return types.size() - 1; }
};

// Error message of a call on an object that has been destroyed. Its arguments are the prefix and the name.
inline constexpr char kDestroyedReceiver[] =
    "self == NULL in %s%s: the object was deleted. To keep it, add it to a parent or call retain()";

struct Overloads {
    const char *name;
    std::span<const Form> forms;
    bool isStatic;

    // Returns a new reference, or null with the interpreter's error set. Throws no C++ exception. Errors show the name
    // after `prefix`. A null receiver means that the object is gone. Hot path.
    PyObject *Call(const char *prefix, void *receiver, PyObject *arguments) const;
    // Lists the forms, one on each line: "void removeChild ( cocos2d::Node* , bool = True ) ;".
    std::string Declare() const;

private:
    [[noreturn]] void RaiseNoMatchingForm(const char *prefix, std::span<PyObject *const> given) const;
};

namespace detail {

// The Target (Call.h) for a receiver that is already known. A pointer to it is passed in place of the script object.
template <class S>
struct KnownTarget {
    static S &Get(PyObject *receiver, Use) { return *static_cast<S *>(static_cast<void *>(receiver)); }
};

template <class Target, class F, class Parameters>
struct Attempt;
template <class Target, class F, class... A>
struct Attempt<Target, F, List<A...>> {
    static_assert(sizeof...(A) <= Form::kMaxCount);
    using Result = Bare<decltype(Apply<Target>(F(), nullptr, Use::Method, std::declval<Exact<A> &>().Get()...))>;
    static constexpr TypeName kTypes[] = {kTypeName<Result>, kTypeName<A>...};

    // Shared by all functions with the same signature.
    [[gnu::noinline]] static PyObject *Call(F function, void *receiver, PyObject *const *arguments, size_t &mismatch) {
        return Run(function, receiver, arguments, mismatch, Exact<A>()...);
    }
    static PyObject *Run(F function, void *receiver, [[maybe_unused]] PyObject *const *arguments, size_t &mismatch,
                         Exact<A> &&...places) {
        size_t taken = 0;
        if ((places.Take(arguments[taken++]) && ...))
            return Invoke<Target>(function, static_cast<PyObject *>(receiver), Use::Method, places.Get()...);
        mismatch = taken;
        return nullptr;
    }
};

// Makes the form of a function that is called on a T, or without a receiver if T is void.
template <class T, auto function>
consteval Form MakeForm() {
    using F = decltype(ToPointer(function));
    if constexpr (std::is_void_v<T>) {
        using Caller = Attempt<NoTarget, F, typename Signature<F>::All>;
        return {[](void *, PyObject *const *arguments, size_t &mismatch) {
                    return Caller::Call(ToPointer(function), nullptr, arguments, mismatch);
                },
                Caller::kTypes};
    } else {
        using S = typename Signature<F>::Self;
        using Caller = Attempt<KnownTarget<S>, F, typename Signature<F>::Rest>;
        return {[](void *receiver, PyObject *const *arguments, size_t &mismatch) {
                    S *base = static_cast<T *>(receiver);
                    return Caller::Call(ToPointer(function), base, arguments, mismatch);
                },
                Caller::kTypes};
    }
}

template <class V>
constexpr const V &ToPlain(const V &value) {
    return value;
}
template <size_t size>
constexpr const char *ToPlain(const Literal<size> &literal) {
    return literal.text;
}

template <class T, auto function, class Kind>
consteval Form MakeForm(Kind) {
    return MakeForm<T, function>();
}
template <class T, auto, auto function, auto... values>
consteval Form MakeForm(WithDefaults<function, values...>) {
    Form form = MakeForm<T, function>();
    form.optionalCount = sizeof...(values);
    form.makeDefaults = [] { return MakeTuple(ToPlain(values)...); };
    if (form.optionalCount > form.GetCount()) throw "more defaults than parameters";
    return form;
}

template <class T, auto... forms>
inline constexpr Form kForms[] = {MakeForm<T, forms>(forms)...};

} // namespace detail

// T is the class of the receiver that Call gets, or void for a static method.
template <class T, Literal name, auto... forms>
inline constexpr Overloads kOverloads{name.text, detail::kForms<T, forms...>, std::is_void_v<T>};

} // namespace kivo::python
