#pragma once

#include "engine/script/Type.h"

// More members for a type that is registered, from a file that the type's own need not know:
//
//     constexpr Methods<PyScene> kSceneMethods = {Method<CreateTrack>("create_track", "create_track(path) -> bool")};
//     AddMethods<PyScene>(kSceneMethods);
//
// Derived types have them too. The tables last as long as the process. False, with the interpreter's error set, when
// the type is not there or the interpreter refuses.
namespace kivo::python {

namespace detail {
bool AddMember(PyTypeObject *type, const PyMethodDef &method);
bool AddMember(PyTypeObject *type, const PyGetSetDef &attribute);
} // namespace detail

template <class T>
bool AddMethods(std::span<const MethodOf<T>> methods) {
    for (const PyMethodDef &method : methods)
        if (!detail::AddMember(g_type<T>, method)) return false;
    return true;
}

template <class T>
bool AddAttributes(std::span<const AttributeOf<T>> attributes) {
    for (const PyGetSetDef &attribute : attributes)
        if (!detail::AddMember(g_type<T>, attribute)) return false;
    return true;
}

} // namespace kivo::python
