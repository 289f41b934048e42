#pragma once

#include "engine/script/Type.h"

// Adds members to a registered type, in a file that the type's own file does not need to know:
//
//     constexpr Methods<PyScene> kSceneMethods = {Method<CreateTrack>("create_track", "create_track(path) -> bool")};
//     AddMethods<PyScene>(kSceneMethods);
//
// Derived types inherit them. The tables must exist as long as the process. False with the interpreter's error set if
// the type is not registered or the interpreter refuses.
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
