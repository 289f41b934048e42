#pragma once

#include "engine/script/Host.h"
#include "engine/script/Parameters.h"

// The way from the interpreter into a C++ function; bindings use it through Bind.h and Members.h.
//
// The function is an ordinary argument here, so all functions of one signature share one piece of code, and a table
// costs the compiler little more than its different signatures.
namespace kivo::python {

// What a script wanted of an object, for the error when it is dead.
enum class Use { Method, Getter, Setter, Argument };

// Threads of the scripts' own may do this, too: a function that has it behind it in the table, or all that is done with
// the objects that hold a T. For the rest they get an exception. Reading attributes is always free.
struct AnyThread {};
template <class T>
inline constexpr bool kAnyThread = std::is_base_of_v<AnyThread, T>;

namespace detail {

template <class... T>
struct List {};

// A function's types. Rest leaves out the receiver Self: the first parameter, or the class of a member.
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

// Lambdas without captures stand in tables like functions.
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

// A Target tells what a function is called on: Get(self, use) raises when there is nothing. This one is for none.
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

// The same, with the result as a new reference; null when that cannot be made.
template <class Target, class F, class... A>
PyObject *Answer(F function, PyObject *self, Use use, A &&...values) {
    using Result = std::decay_t<decltype(Apply<Target>(function, self, use, std::forward<A>(values)...))>;
    if constexpr (std::is_void_v<Result>) {
        Apply<Target>(function, self, use, std::forward<A>(values)...);
        Py_RETURN_NONE;
    } else {
        return Value<Result>::Make(Apply<Target>(function, self, use, std::forward<A>(values)...));
    }
}

constexpr size_t kMaxOutputs = 24; // numbers; a text with its length takes two

// The formats of all parameters in one text: "Of|b".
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

// What a caller gave by name, and the names of all parameters with a null behind them.
struct Keywords {
    PyObject *given;
    const char *const *names;
};

// A bit for each parameter that was given, the first one's lowest. `texts` keeps what the outputs borrow beyond the
// arguments themselves.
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

// How the arguments of a call are read: as the types A..., which are the function's own or those that the table names.
// `Error` is a BadArguments, or void.
template <bool isOwn, class Error, class... A>
struct Reading {
    static constexpr size_t kCount = sizeof...(A);
    static constexpr int kFlags = METH_VARARGS;

    // The target is asked twice: a dead one's error comes before the arguments', and their script code may kill it.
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
            return Answer<Target>(function, self, Use::Method, slots.Get()...);
        else
            return Answer<Target>(function, self, Use::Method, Unwrap(slots.Get())...);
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
        return Answer<Target>(function, self, Use::Method);
    }
};
template <>
struct Reading<true, void, Arguments> {
    static constexpr int kFlags = METH_VARARGS;
    template <class Target, class F>
    static PyObject *Call(F function, PyObject *self, PyObject *arguments, const Keywords *) {
        static_assert(!Target::kCanDangle, "Parsing runs script code, which may destroy the receiver: take a Self<T>");
        return Answer<Target>(function, self, Use::Method, Arguments{arguments});
    }
};

// The Reading for a function's own parameters and what the table says behind the function.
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

// These two let no C++ exception out: null, with the interpreter's error set.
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
[[gnu::noinline]] PyObject *Ask(F function, PyObject *self, Use use) {
    try {
        return Answer<Target>(function, self, use);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

// What the interpreter calls.
template <class Target, class Read, auto function>
PyObject *CallEntry(PyObject *self, PyObject *arguments) {
    return Call<Target, Read>(ToPointer(function), self, arguments, nullptr);
}

} // namespace detail

} // namespace kivo::python
