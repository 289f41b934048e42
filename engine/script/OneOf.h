#pragma once

#include "engine/script/Parameters.h"
#include "engine/script/Receiver.h"

#include <initializer_list>

// An argument that may have one of several types, which the function checks:
//
//     MaterialPtr Load(OneOf<const char *, IMaterial> source) {
//         if (const char *path = source.As<const char *>()) return LoadMaterial(path);
//         return CloneMaterial(*source.As<IMaterial>());
//     }
//
// Other types raise "a string or a render.material is required!", or the message of Arg<OneOf<...>, "...">. A kind is
// const char *, int, an engine class that scripts know, or the value that its script type holds. That value may be
// dead.
namespace kivo::python {

namespace detail {

template <class T>
struct Kind {
    static constexpr PyTypeObject *const &kType = g_type<T>;
    static const T *Find(PyObject *object) { return Instance<T>::Check(object) ? &Instance<T>::Of(object) : nullptr; }
};
template <class T>
requires requires { typename Value<T>::Wrapper; }
struct Kind<T> {
    using Wrapper = typename Value<T>::Wrapper;
    static constexpr PyTypeObject *const &kType = g_type<Wrapper>;
    static T *Find(PyObject *object) {
        return Instance<Wrapper>::Check(object) ? &NativeOf(Instance<Wrapper>::Of(object), Use::Argument) : nullptr;
    }
};
template <>
struct Kind<int> {
    static constexpr PyTypeObject *kType = &PyInt_Type;
    static std::optional<int> Find(PyObject *object); // an int or a long within 32 bits
};
template <>
struct Kind<const char *> {
    static constexpr PyTypeObject *kType = &PyString_Type;
};

[[noreturn]] void RaiseNoneOf(std::initializer_list<const PyTypeObject *> kinds);

} // namespace detail

template <class... Kinds>
class OneOf {
public:
    explicit OneOf(PyObject *object = nullptr) : object_(object), text_(object) {}

    // Returns the argument as a T. Null, or an empty optional for int, if it is of another kind. A string exists as
    // long as this OneOf.
    template <class T>
    auto As() const {
        static_assert((std::is_same_v<T, Kinds> || ...), "The argument is never of this kind");
        if constexpr (std::is_same_v<T, const char *>)
            return text_.Get();
        else
            return detail::Kind<T>::Find(object_);
    }

private:
    PyObject *object_;
    ScriptText text_;
};

template <class... Kinds>
struct Value<OneOf<Kinds...>> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, OneOf<Kinds...>>;
    static OneOf<Kinds...> Read(PyObject *value, const char *error) {
        const OneOf<Kinds...> given(value);
        if ((given.template As<Kinds>() || ...)) return given;
        if (error) Raise(PyExc_TypeError, "%s", error);
        detail::RaiseNoneOf({detail::Kind<Kinds>::kType...});
    }
};

} // namespace kivo::python
