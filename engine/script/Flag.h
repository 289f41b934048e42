#pragma once

#include "engine/script/Parameters.h"

namespace kivo::python {

// Switches something on or off. Another number than True and False counts as what it stands for, and its author is
// told; anything else is off.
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
