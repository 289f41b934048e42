#pragma once

#include "engine/script/Receiver.h"

// Functions for the slots of the script type that holds a T. They may have the same receivers as methods.
namespace kivo::python {

namespace detail {

template <class T, auto function>
PyObject *SlotEntry(PyObject *self) {
    return CallNoArgs<ReceiverOf<T, decltype(function)>>(ToPointer(function), self, Use::Method);
}

template <class T, auto function>
struct NumberSlotEntry;
template <class T, class R, class S, class... A, R (*function)(S, A...)>
struct NumberSlotEntry<T, function> {
    static R Call(PyObject *self, A... operands) {
        try {
            return function(Receiver<T, Bare<S>>::Get(self, Use::Method), operands...);
        } catch (...) {
            SetCaughtError();
            return -1;
        }
    }
};

template <auto function>
struct OperatorEntry;
template <class R, class A, class B, R (*function)(A, B)>
struct OperatorEntry<function> {
    static PyObject *Call(PyObject *a, PyObject *b) {
        try {
            return MakeValue(function(Value<Bare<A>>::Read(a, nullptr), Value<Bare<B>>::Read(b, nullptr))).Release();
        } catch (...) {
            SetCaughtError();
            return nullptr;
        }
    }
};

// If there are keyword arguments, sets a TypeError and returns true.
bool RefuseKeywords(PyObject *self, PyObject *keywords);

template <class T, auto function, Literal... names>
int InitEntry(PyObject *self, PyObject *arguments, PyObject *given) {
    using Target = ReceiverOf<T, decltype(function)>;
    using Read = typename ChooseReading<typename Signature<decltype(function)>::Rest>::Type;
    Ref result;
    if constexpr (sizeof...(names) == 0) {
        if (!RefuseKeywords(self, given))
            result = Ref::Take(Call<Target, Read>(ToPointer(function), self, arguments, nullptr));
    } else {
        static_assert(sizeof...(names) == Read::kCount, "Init wants a name for each parameter, or none");
        static constexpr const char *list[] = {names.text..., nullptr};
        const Keywords keywords{given, list};
        result = Ref::Take(Call<Target, Read>(ToPointer(function), self, arguments, &keywords));
    }
    return result ? 0 : -1;
}

template <auto function, Literal... names>
struct InitRow {};
template <auto function>
struct ReprRow {};

} // namespace detail

// For TypeSpec::init. The function is void (T &self, parameters...). If you add the names of the parameters, scripts
// may pass keyword arguments: Init<Create, "model_source", "scene", "sfx_level">.
template <auto function, Literal... names>
inline constexpr detail::InitRow<function, names...> Init;
// For TypeSpec::text.
template <auto function>
inline constexpr detail::ReprRow<function> Repr;

// The rest is for TypeSpec::finish.

// For slots that only take the object, such as signs and iterators.
template <class T, auto function>
inline constexpr unaryfunc Slot = detail::SlotEntry<T, function>;
// For slots that return a number, or -1 for an error: lengths, tests, assignments to items. The function takes the
// receiver and then the slot's own operands.
template <class T, auto function>
inline constexpr auto NumberSlot = detail::NumberSlotEntry<T, function>::Call;
// For slots of operators with two operands. Each operand is read as the type of the function's parameter.
template <auto function>
inline constexpr binaryfunc Operator = detail::OperatorEntry<function>::Call;

} // namespace kivo::python
