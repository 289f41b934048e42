#pragma once

#include "engine/script/Call.h"
#include "engine/script/Instance.h"

// From a script object that holds a T to what a function in T's table is called on. That may be:
//
//     T &, or a base of T      the held value, whatever its state
//     PyObject *               the script object
//     the native object        if T points to one (Mortal, Counted, shared_ptr, unique_ptr): its class or a base
//     Self<T>                  a handle that asks for the native object at each use
//     what lies behind that    if T has   ISpaceNode &Reach(View<ISpaceNode>, Use use) const
//
// Anything else does not compile. For the last three a T that points nowhere raises, with its own text if it has
//
//     void RaiseDead(Use use) const { Raise(PyExc_RuntimeError, "This font object has been released!"); }
namespace kivo::python {

// Tells the overloads of Reach apart.
template <class T>
struct View {
    template <class Wanted>
    requires std::is_base_of_v<Wanted, T> View(Wanted *) {}
};

namespace detail {

template <class T>
requires std::is_pointer_v<decltype(std::declval<const T &>().Get())>
auto *PointerOf(const T &held) { return held.Get(); }
template <class T>
requires std::is_pointer_v<decltype(std::declval<const T &>().get())>
auto *PointerOf(const T &held) { return held.get(); }

template <class T>
concept PointsToNative = requires(const T &held) {
    detail::PointerOf(held);
};

[[noreturn]] void RaiseReleased(const PyTypeObject *type);

} // namespace detail

// The native object of a held value; raises the value's error when it has none.
template <detail::PointsToNative T>
auto &NativeOf(const T &held, Use use = Use::Method) {
    if (auto *native = detail::PointerOf(held)) return *native;
    if constexpr (requires { held.RaiseDead(use); }) held.RaiseDead(use);
    detail::RaiseReleased(g_type<T>);
}

// The receiver of a function that runs script code on its way (it parses for itself, calls back, lets go of a script
// object), or needs the wrapper beside the native object. It was alive when the function began.
template <class T>
class Self {
public:
    Self(T &held, Use use) : held_(held), use_(use) { NativeOf(held, use); }

    // Keep the answer no longer than until script code runs next; work out the arguments before writing self->F(...).
    auto &operator*() const { return NativeOf(held_, use_); }
    auto *operator->() const { return &**this; }
    T &Held() const { return held_; }
    PyObject *Object() const { return Instance<T>::ObjectOf(held_); }

private:
    T &held_;
    Use use_;
};

namespace detail {

// The Target (Call.h) for a function that is called on an S, in the table of T.
template <class T, class S>
struct Receiver {
    static constexpr bool kIsHeld = std::is_convertible_v<T *, const S *>;
    static constexpr bool kCanDangle = !kIsHeld, kAnyThread = python::kAnyThread<T>;

    static decltype(auto) Get(PyObject *self, [[maybe_unused]] Use use) {
        T &held = Instance<T>::Of(self);
        if constexpr (kIsHeld) {
            return static_cast<S &>(held);
        } else if constexpr (requires(const S *wanted) { wanted = PointerOf(held); }) {
            return NativeOf(held, use);
        } else if constexpr (requires(S * wanted) { held.Reach(wanted, use); }) {
            if constexpr (PointsToNative<T>) NativeOf(held, use);
            return held.Reach(static_cast<S *>(nullptr), use);
        } else {
            static_assert(kIsHeld, "The function is called on a class that this table's type does not lead to");
        }
    }
};
template <class T>
struct Receiver<T, PyObject *> {
    static constexpr bool kCanDangle = false, kAnyThread = python::kAnyThread<T>;
    static PyObject *Get(PyObject *self, Use) { return self; }
};
template <class T, class Held>
struct Receiver<T, Self<Held>> {
    static constexpr bool kCanDangle = false, kAnyThread = python::kAnyThread<T>;
    static Self<Held> Get(PyObject *self, Use use) {
        NativeOf(Instance<T>::Of(self), use); // a derived type's own text
        return {Instance<T>::Of(self), use};
    }
};

template <class T, class F>
using ReceiverOf = Receiver<T, typename Signature<F>::Self>;

} // namespace detail

// Lets functions take and return the native object of the script type that holds T:
//
//     template <> struct Value<IModel> : NativeValue<Model> {};
//
// An argument IModel & is checked for its type and raises when it is dead; IModel * may also be None. A result becomes
// what `static Ref T::Wrap(IModel &)` gives; a Counted needs none, and gives a new object with a reference of its own.
template <class T>
struct NativeValue {
    using Wrapper = T;
    using Native = std::remove_reference_t<decltype(NativeOf(std::declval<T &>()))>;
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<NativeValue, Native &>;
    [[gnu::noinline]] static Native &Read(PyObject *value, const char *error) {
        return NativeOf(InstanceValue<T>::Read(value, error), Use::Argument);
    }
    [[gnu::noinline]] static PyObject *Make(Native &native) {
        if constexpr (requires { T::Wrap(native); }) {
            return MakeValue(T::Wrap(native)).Release();
        } else {
            Ref object = Instance<T>::New();
            static_cast<decltype(T::Share(&native)) &>(Instance<T>::Of(object.Get())) = T::Share(&native);
            return object.Release();
        }
    }
};

} // namespace kivo::python
