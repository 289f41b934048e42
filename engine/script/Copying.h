#pragma once

#include "engine/script/Slots.h"

// Support for the modules copy and pickle. Plain values are copied completely, including what a script's subclass has
// added. Other engine objects raise an exception, unless their class defines how to copy them (__reduce__,
// __getstate__).
namespace kivo::python {

namespace detail {

struct PartsEntries {
    reprfunc get = nullptr;
    initproc set = nullptr;
};

template <auto get, auto set>
struct PartsRow {};

template <class T>
struct PartsOf {
    PartsOf() = default;
    template <auto get, auto set>
    PartsOf(PartsRow<get, set>) : entries{SlotEntry<T, get>, InitEntry<T, set>} {}

    PartsEntries entries;
};

// The method __reduce_ex__, which every type gets.
extern const PyMethodDef kReduceMethod;
// Registers a type whose objects are plain values. `make` creates one with default values.
void AddValueType(const PyTypeObject *type, newfunc make, const PartsEntries &parts);

} // namespace detail

// For TypeSpec::parts. `get` returns a tuple of numbers, strings and other values, which `set` takes as parameters:
//
//     .parts = Parts<[](const Vector2 &v) { return MakeTuple(v.x, v.y); }, &Vector2::Set>
template <auto get, auto set>
inline constexpr detail::PartsRow<get, set> Parts;

} // namespace kivo::python
