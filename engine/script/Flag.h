#pragma once

#include "engine/script/Parameters.h"

namespace kivo::python {

// An argument that switches something on or off. A number other than True and False counts as its truth value, anything
// else as off; both log a warning, except None.
struct Flag {
    static constexpr bool kIsQualified = true;
    bool value;
    operator bool() const { return value; }
};

namespace detail {
bool ReadFlag(PyObject *value); // runs no script code
}

template <>
struct Value<Flag> {
    static constexpr char kFormat[] = "O";
    using Slot = detail::ObjectSlot<Value, Flag>;
    static Flag Read(PyObject *value, const char *) { return {detail::ReadFlag(value)}; }
};

} // namespace kivo::python
