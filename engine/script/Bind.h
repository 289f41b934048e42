#pragma once

#include "engine/script/Value.h"

// Makes C++ functions callable from scripts. A binding file is a few tables; arguments and results are converted by the
// functions' own signatures:
//
//     void SetClipboard(const char *text) { ... }
//     int Random(int low, Opt<int, 100> high) {
//         if (high < low) Raise(PyExc_ValueError, "Empty range");
//         ...
//     }
//     constexpr PyMethodDef kFunctions[] = {
//         Function<SetClipboard>("set_clipboard", "set_clipboard(text)"),
//         Function<Random>("random", "random(low, high = 100) -> int"),
//         Function<&game::IGame::SetFrameRate>("set_frame_rate", "set_frame_rate(fps) -> bool"),
//     };
//
// An operation of an engine interface can stand in a table as it is: Service<game::IGame> finds the object.
// Modules are made of such tables by engine/script/Module.h, types by engine/script/Type.h.
namespace kivo::python {

// The arguments as the interpreter passed them, for a function with more than one form.
struct Arguments {
    PyObject *tuple;

    Py_ssize_t Count() const { return PyTuple_GET_SIZE(tuple); }
    PyObject *operator[](Py_ssize_t index) const { return PyTuple_GET_ITEM(tuple, index); }
    // As PyArg_ParseTuple. The first raises when the arguments do not fit, the second answers false.
    void Parse(const char *format, ...) const;
    bool TryParse(const char *format, ...) const;
};

// The engine object behind a table's operations: Get() raises when there is none.
template <class T>
struct Service;

enum class Use { Method, Getter, Setter };

// The C++ object behind a script object: Get(self, use) raises when it is gone.
template <class T>
struct Receiver;
template <>
struct Receiver<PyObject *> {
    static PyObject *Get(PyObject *self, Use) { return self; }
};

namespace detail {

constexpr size_t kMaxOutputs = 16; // 16 numbers, or fewer parameters of which some are texts
void ParseArguments(PyObject *arguments, const char *format, void *const *outputs);

template <class T>
using Bare = std::remove_cvref_t<T>;

// The formats of all parameters in one text: "Of|b".
template <class... T>
struct Format {
    char text[(sizeof(Value<T>::kFormat) + ... + 2)] = {}; // room for every letter, the bar and the end

    consteval Format() {
        char *end = text;
        bool hasBar = false;
        (Append<T>(end, hasBar), ...);
        if (size_t(end - text) > kMaxOutputs + hasBar) throw "too many parameters";
    }

private:
    template <class V>
    consteval void Append(char *&end, bool &hasBar) {
        if (requires { Value<V>::kIsOptional; } && !hasBar) *end++ = '|', hasBar = true;
        for (const char *letter = Value<V>::kFormat; *letter;) *end++ = *letter++;
    }
};
template <class... T>
inline constexpr Format<T...> kFormat;

template <class R>
PyObject *Finish(auto &&call) {
    if constexpr (std::is_void_v<R>) {
        call();
        Py_RETURN_NONE;
    } else {
        return MakeValue(call()).Release();
    }
}

template <class R, class... Slots>
PyObject *ParseAndCall(auto &&call, PyObject *arguments, const char *format, Slots... slots) {
    void *outputs[kMaxOutputs], **next = outputs;
    (slots.Fill(next), ...);
    ParseArguments(arguments, format, outputs);
    (slots.Check(), ...);
    return Finish<R>([&]() -> R { return call(slots.Get()...); });
}

template <class FirstParameter, class... More>
struct FirstOf {
    using Type = FirstParameter;
};

template <class... A>
struct Parameters {
    using First = typename FirstOf<A...>::Type;
    static constexpr int kFlags = METH_VARARGS;
    template <class R>
    static PyObject *Call(auto &&call, PyObject *arguments) {
        return ParseAndCall<R>(call, arguments, kFormat<Bare<A>...>.text, typename Value<Bare<A>>::Slot()...);
    }
};
template <>
struct Parameters<> {
    static constexpr int kFlags = METH_NOARGS;
    template <class R>
    static PyObject *Call(auto &&call, PyObject *) {
        return Finish<R>(call);
    }
};
template <>
struct Parameters<Arguments> {
    static constexpr int kFlags = METH_VARARGS;
    template <class R>
    static PyObject *Call(auto &&call, PyObject *arguments) {
        return Finish<R>([&]() -> R { return call(Arguments{arguments}); });
    }
};

// A function's types. Rest leaves out the receiver: the first parameter, or the class of a member.
template <class F>
struct Signature;
template <class R>
struct Signature<R (*)()> {
    using Result = R;
    using All = Parameters<>;
};
template <class R, class S, class... A>
struct Signature<R (*)(S, A...)> {
    using Result = R;
    using Self = Bare<S>;
    using All = Parameters<S, A...>;
    using Rest = Parameters<A...>;
};
template <class R, class T, class... A>
struct Signature<R (T::*)(A...)> {
    using Result = R;
    using Self = T;
    using Rest = Parameters<A...>;
};
template <class R, class T, class... A>
struct Signature<R (T::*)(A...) const> : Signature<R (T::*)(A...)> {};
template <class M, class T>
struct Signature<M T::*> {
    using Result = M;
    using Self = T;
};

template <auto function, class... A>
decltype(auto) Apply(auto &object, const A &...values) {
    if constexpr (std::is_member_pointer_v<decltype(function)>)
        return (object.*function)(values...);
    else
        return function(object, values...);
}

template <auto function>
PyObject *CallOn(auto &&object, PyObject *arguments) {
    using S = Signature<decltype(function)>;
    using R = typename S::Result;
    return S::Rest::template Call<R>([&](const auto &...values) -> R { return Apply<function>(object, values...); },
                                     arguments);
}

// What the interpreter calls.
template <auto function>
PyObject *FunctionEntry(PyObject *, PyObject *arguments) {
    using S = Signature<decltype(function)>;
    try {
        if constexpr (std::is_member_pointer_v<decltype(function)>)
            return CallOn<function>(Service<typename S::Self>::Get(), arguments);
        else
            return S::All::template Call<typename S::Result>(function, arguments);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}
template <auto function>
PyObject *MethodEntry(PyObject *self, PyObject *arguments) {
    using S = Signature<decltype(function)>;
    try {
        return CallOn<function>(Receiver<typename S::Self>::Get(self, Use::Method), arguments);
    } catch (...) {
        SetCaughtError();
        return nullptr;
    }
}

} // namespace detail

// Entries of a module's table of functions. The documentation begins with the call as scripts write it.
template <auto function>
constexpr PyMethodDef Function(const char *name, const char *doc) {
    using S = detail::Signature<decltype(function)>;
    if constexpr (std::is_member_pointer_v<decltype(function)>)
        return {name, detail::FunctionEntry<function>, S::Rest::kFlags, doc};
    else
        return {name, detail::FunctionEntry<function>, S::All::kFlags, doc};
}

} // namespace kivo::python
