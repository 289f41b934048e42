#pragma once

#include "engine/script/Call.h"
#include "engine/script/Instance.h"

// Finds the object on which a function in T's table is called, in a script object that holds a T. The receiver may be:
//
//     T &, or a base of T      the held value, whatever its state
//     PyObject *               the script object
//     the native object        if T points to one (WeakWrapper, Counted, shared_ptr, unique_ptr): its class or a base
//     Self<T>                  a handle that asks for the native object at each use
//     the result of Reach      if T has   ISpaceNode &Reach(View<ISpaceNode>, Use use) const
//
// Anything else does not compile. The last three raise an error if the T has no native object, with its own text if it
// has
//
//     void RaiseDestroyed(Use use) const { Raise(PyExc_RuntimeError, "This font object has been released!"); }
namespace kivo::python {

// Selects the right overload of Reach.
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

// Returns the native object of a held value. Raises the value's error if there is none.
template <detail::PointsToNative T>
auto &NativeOf(const T &held, Use use = Use::Method) {
    if (auto *native = detail::PointerOf(held)) return *native;
    if constexpr (requires { held.RaiseDestroyed(use); }) held.RaiseDestroyed(use);
    detail::RaiseReleased(g_type<T>);
}

// Receiver for functions that may run script code on their way, because they parse arguments themselves, call back, or
// release a script object. Also for functions that need the wrapper as well as the native object. The native object
// exists when the function begins.
template <class T>
class Self {
public:
    Self(T &held, Use use) : held_(held), use_(use) { NativeOf(held, use); }

    // Do not use the result after script code has run. Compute the arguments before you write self->F(...).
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
        NativeOf(Instance<T>::Of(self), use); // raises with the text of T, which may derive from Held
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
// An argument IModel & raises if it has the wrong type or is dead; IModel * may also be None. Results are converted by
// `static Ref T::Wrap(IModel &)`. A Counted does not need Wrap: each result is a new object with its own reference.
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
