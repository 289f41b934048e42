#pragma once

#include "engine/script/Slots.h"

// What copy and pickle do with the engine's objects. A plain value is taken whole, with what a script's class has
// added; anything else is refused, unless its class itself says how it is copied (__reduce__, __getstate__).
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

// For the methods of every type.
extern const PyMethodDef kReduceMethod;
// The type's objects are values. `make` gives a new one with its defaults.
void AddValueType(const PyTypeObject *type, newfunc make, const PartsEntries &parts);

} // namespace detail

// For TypeSpec::parts. `get` answers a tuple of numbers, texts and other values, which `set` takes as its parameters:
//
//     .parts = Parts<[](const Vector2 &v) { return MakeTuple(v.x, v.y); }, &Vector2::Set>
template <auto get, auto set>
inline constexpr detail::PartsRow<get, set> Parts;

} // namespace kivo::python
