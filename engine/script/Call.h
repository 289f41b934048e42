#pragma once

#include "engine/script/Host.h"
#include "engine/script/Parameters.h"

// Calls C++ functions for the interpreter: reads the arguments, converts the result, and turns C++ exceptions into
// script exceptions. Bindings use this through Bind.h and Members.h.
//
// The function is passed as an ordinary argument, so that all functions with the same signature share one
// instantiation. The compile time of a table then depends on the number of different signatures.
namespace kivo::python {

// How a script used an object. Selects the error message if the object is dead.
enum class Use { Method, Getter, Setter, Argument };

// Allows calls on threads that scripts have started. Put it behind a function in the table, or derive T from it to
// allow everything for objects that hold a T. Other calls raise an exception on such threads. Reading attributes is
// always allowed.
struct AnyThread {};
template <class T>
inline constexpr bool kAnyThread = std::is_base_of_v<AnyThread, T>;

namespace detail {

template <class... T>
struct List {};

// The types of a function's parameters. Rest leaves out the receiver (Self): the first parameter, or the class of a
// member.
template <class F>
struct Signature;
template <class R, bool isNoexcept>
struct Signature<R (*)() noexcept(isNoexcept)> {
    using All = List<>;
};
template <class R, class S, class... A, bool isNoexcept>
struct Signature<R (*)(S, A...) noexcept(isNoexcept)> {
    using Self = Bare<S>;
    using All = List<Bare<S>, Bare<A>...>;
    using Rest = List<Bare<A>...>;
};
template <class R, class T, class... A, bool isNoexcept>
struct Signature<R (T::*)(A...) noexcept(isNoexcept)> {
    using Self = T;
    using Rest = List<Bare<A>...>;
};
template <class R, class T, class... A, bool isNoexcept>
struct Signature<R (T::*)(A...) const noexcept(isNoexcept)> : Signature<R (T::*)(A...)> {};
template <class M, class T>
requires std::is_object_v<M>
struct Signature<M T::*> {
    using Self = T;
    using Rest = List<Bare<M>>;
};

// Lambdas without captures can be used in tables like functions.
template <class F>
requires std::is_class_v<F>
struct Signature<F> : Signature<decltype(+F())> {
};
template <class F>
constexpr auto ToPointer(F function) {
    if constexpr (std::is_class_v<F>)
        return +function;
    else
        return function;
}

// A Target finds the object on which a function is called: Get(self, use) returns it, or raises if there is none.
// NoTarget is for functions without a receiver.
struct NoTarget {
    static constexpr bool kCanDangle = false, kAnyThread = false;
    static void Get(PyObject *, Use) {}
};

template <class Target, class F, class... A>
decltype(auto) Apply(F function, [[maybe_unused]] PyObject *self, [[maybe_unused]] Use use, A &&...values) {
    if constexpr (std::is_same_v<Target, NoTarget>)
        return function(std::forward<A>(values)...);
    else if constexpr (std::is_member_function_pointer_v<F>)
        return (Target::Get(self, use).*function)(std::forward<A>(values)...);
    else if constexpr (!std::is_member_pointer_v<F>)
        return function(Target::Get(self, use), std::forward<A>(values)...);
    else if constexpr (sizeof...(A) == 0)
        return Target::Get(self, use).*function;
    else
        ((Target::Get(self, use).*function = std::forward<A>(values)), ...);
}

// Like Apply, but returns the result as a new reference to a script object, or null if that cannot be created.
template <class Target, class F, class... A>
PyObject *Invoke(F function, PyObject *self, Use use, A &&...values) {
    using Result = std::decay_t<decltype(Apply<Target>(function, self, use, std::forward<A>(values)...))>;
    if constexpr (std::is_void_v<Result>) {
        Apply<Target>(function, self, use, std::forward<A>(values)...);
        Py_RETURN_NONE;
    } else {
        return Value<Result>::Make(Apply<Target>(function, self, use, std::forward<A>(values)...));
    }
}

constexpr size_t kMaxOutputs = 24; // a string with its length takes two

// The format string for the interpreter's parser, joined from the formats of all parameters: "Of|b".
template <class... T>
struct Format {
    char text[(sizeof(Value<T>::kFormat) + ... + 2)] = {}; // room for every letter, the bar and the end

    consteval Format() {
        char *end = text;
        bool hasBar = false;
        auto append = [&](const char *letters, bool isOptional) {
            if (hasBar && !isOptional) throw "a parameter behind one that may be left out must be optional too";
            if (isOptional && !std::exchange(hasBar, true)) *end++ = '|';
            while (*letters) *end++ = *letters++;
        };
        (append(Value<T>::kFormat, Optional<Value<T>>), ...);
        if (size_t(end - text) > kMaxOutputs + hasBar) throw "too many parameters";
    }
};
template <class... T>
inline constexpr Format<T...> kFormat;

// The arguments passed by name, or null, and the names of all parameters with a null at the end.
struct Keywords {
    PyObject *given;
    const char *const *names;
};

// Parses the arguments into `outputs`. Returns a bit for each parameter that was given; the lowest bit is the first
// parameter. `texts` owns the UTF-8 copies of unicode arguments, to which the outputs point.
uint32_t ParseArguments(PyObject *arguments, const Keywords *keywords, const char *format, void *const *outputs,
                        size_t count, Ref &texts);

template <class... T>
[[gnu::always_inline]] inline void Parse(PyObject *arguments, const Keywords *keywords, Ref &texts,
                                         typename Value<T>::Slot &...slots) {
    void *outputs[kMaxOutputs], **next = outputs;
    (slots.Fill(next), ...);
    uint32_t given = ParseArguments(arguments, keywords, kFormat<T...>.text, outputs, size_t(next - outputs), texts);
    ((slots.Check(given & 1), given >>= 1), ...);
}

// Reads the arguments of a call as the types A. These are the function's own parameters (`isOwn`), or the types that
// follow it in the table. `Error` is a BadArguments, or void.
template <bool isOwn, class Error, class... A>
struct Reading {
    static constexpr size_t kCount = sizeof...(A);
    static constexpr int kFlags = METH_VARARGS;

    // Get is called twice. The first call raises the error of a dead target before any error in the arguments. The
    // second one follows after parsing, which may run script code that destroys the target.
    template <class Target, class F>
    static PyObject *Call(F function, PyObject *self, PyObject *arguments, const Keywords *keywords) {
        Target::Get(self, Use::Method);
        return Run<Target>(function, self, arguments, keywords, typename Value<A>::Slot()...);
    }

private:
    template <class Target, class F>
    static PyObject *Run(F function, PyObject *self, PyObject *arguments, const Keywords *keywords,
                         typename Value<A>::Slot &&...slots) {
        Ref texts;
        if constexpr (std::is_void_v<Error>) {
            Parse<A...>(arguments, keywords, texts, slots...);
        } else {
            try {
                Parse<A...>(arguments, keywords, texts, slots...);
            } catch (const ScriptException &) {
                RaiseInstead(Error());
            }
        }
        if constexpr (isOwn)
            return Invoke<Target>(function, self, Use::Method, slots.Get()...);
        else
            return Invoke<Target>(function, self, Use::Method, Unwrap(slots.Get())...);
    }
    template <Literal error, PyObject *const *exception>
    [[noreturn]] static void RaiseInstead(BadArguments<error, exception>) {
        Raise(*exception, "%s", error.text);
    }
};
template <>
struct Reading<true, void> {
    static constexpr size_t kCount = 0;
    static constexpr int kFlags = METH_NOARGS;
    template <class Target, class F>
    static PyObject *Call(F function, PyObject *self, PyObject *, const Keywords *) {
        return Invoke<Target>(function, self, Use::Method);
    }
};
template <>
struct Reading<true, void, Arguments> {
    static constexpr int kFlags = METH_VARARGS;
    template <class Target, class F>
    static PyObject *Call(F function, PyObject *self, PyObject *arguments, const Keywords *) {
        static_assert(!Target::kCanDangle, "Parsing runs script code, which may destroy the receiver: take a Self<T>");
        return Invoke<Target>(function, self, Use::Method, Arguments{arguments});
    }
};

// Selects the Reading for a function's own parameters and the types that follow the function in the table.
template <class Own, class... As>
struct ChooseReading {
    using Type = Reading<false, void, As...>;
};
template <class... A>
struct ChooseReading<List<A...>> {
    using Type = Reading<true, void, A...>;
};
template <class... A, Literal error, PyObject *const *exception, class... As>
struct ChooseReading<List<A...>, BadArguments<error, exception>, As...> {
    using Error = BadArguments<error, exception>;
    using Type = std::conditional_t<sizeof...(As) == 0, Reading<true, Error, A...>, Reading<false, Error, As...>>;
};
template <class... A, class... As>
struct ChooseReading<List<A...>, AnyThread, As...> {
    struct Type : ChooseReading<List<A...>, As...>::Type, AnyThread {};
};

// Call and CallNoArgs catch all C++ exceptions. They then return null with the interpreter's error set.
template <class Target, class Read, class F>
[[gnu::noinline]] PyObject *Call(F function, PyObject *self, PyObject *arguments, const Keywords *keywords) {
    if constexpr (!Target::kAnyThread && !std::is_base_of_v<AnyThread, Read>)
        if (RefuseOtherThreads()) return nullptr;
    try {
        return Read::template Call<Target>(function, self, arguments, keywords);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}
template <class Target, class F>
[[gnu::noinline]] PyObject *CallNoArgs(F function, PyObject *self, Use use) {
    try {
        return Invoke<Target>(function, self, use);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

// The function that the interpreter calls.
template <class Target, class Read, auto function>
PyObject *CallEntry(PyObject *self, PyObject *arguments) {
    return Call<Target, Read>(ToPointer(function), self, arguments, nullptr);
}

} // namespace detail

} // namespace kivo::python
