#pragma once

#include "engine/script/Call.h"
#include "engine/script/Exact.h"

#include <span>

// Methods that have several forms, and whose errors name them (docs/bindings.md). A form is a member function, or a
// function that takes the receiver first. The first form that the arguments fit is called; one that they do not fit
// costs a few comparisons. Arguments are read by Exact.h, results are made by Value.h.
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

// One of the C++ functions of a name, by its parameters: Pick<const Vec2 &>(&Node::setPosition).
template <class... A>
inline constexpr detail::Picker<A...> Pick;

// A form whose last parameters may be left out. A text is written Literal("1").
template <auto function, auto... values>
inline constexpr detail::WithDefaults<function, values...> Defaults;

struct Form {
    static constexpr size_t kMaxCount = 16;

    // The result as a new reference. When an argument does not fit, nothing is called, and `misfit` is its position.
    PyObject *(*attempt)(void *receiver, PyObject *const *arguments, size_t &misfit);
    std::span<const TypeName> types; // of the result, then of the parameters
    size_t optionalCount = 0;
    Ref (*makeDefaults)() = nullptr; // a tuple of so many

    constexpr size_t GetCount() const { return types.size() - 1; }
};

// The error of a call on an object that is gone; it takes the prefix and the name.
inline constexpr char kDeadReceiver[] = "self == NULL in %s%s: the object is gone, no parent and no retain() holds it";

struct Overloads {
    const char *name;
    std::span<const Form> forms;
    bool isStatic;

    // A new reference, or null with the interpreter's error set; no C++ exception comes out. In errors the name follows
    // `prefix`. A null receiver is a dead one. Hot.
    PyObject *Call(const char *prefix, void *receiver, PyObject *arguments) const;
    // A line a form: "void removeChild ( cocos2d::Node* , bool = True ) ;".
    std::string Declare() const;

private:
    [[noreturn]] void RaiseMisfits(const char *prefix, std::span<PyObject *const> given) const;
};

namespace detail {

// The Target (Call.h) for a receiver that is known already; it travels in the place of the script object.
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

    // All functions of one signature share this.
    [[gnu::noinline]] static PyObject *Call(F function, void *receiver, PyObject *const *arguments, size_t &misfit) {
        return Run(function, receiver, arguments, misfit, Exact<A>()...);
    }
    static PyObject *Run(F function, void *receiver, [[maybe_unused]] PyObject *const *arguments, size_t &misfit,
                         Exact<A> &&...places) {
        size_t taken = 0;
        if ((places.Take(arguments[taken++]) && ...))
            return Answer<Target>(function, static_cast<PyObject *>(receiver), Use::Method, places.Get()...);
        misfit = taken;
        return nullptr;
    }
};

// Of a function that is called on a T, or on nothing when T is void.
template <class T, auto function>
consteval Form MakeForm() {
    using F = decltype(ToPointer(function));
    if constexpr (std::is_void_v<T>) {
        using Way = Attempt<NoTarget, F, typename Signature<F>::All>;
        return {[](void *, PyObject *const *arguments, size_t &misfit) {
                    return Way::Call(ToPointer(function), nullptr, arguments, misfit);
                },
                Way::kTypes};
    } else {
        using S = typename Signature<F>::Self;
        using Way = Attempt<KnownTarget<S>, F, typename Signature<F>::Rest>;
        return {[](void *receiver, PyObject *const *arguments, size_t &misfit) {
                    S *base = static_cast<T *>(receiver);
                    return Way::Call(ToPointer(function), base, arguments, misfit);
                },
                Way::kTypes};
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

// The receiver of its Call is a T; a static method has void.
template <class T, Literal name, auto... forms>
inline constexpr Overloads kOverloads{name.text, detail::kForms<T, forms...>, std::is_void_v<T>};

} // namespace kivo::python
