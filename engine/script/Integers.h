#pragma once

#include "engine/script/Ref.h"

#include <cstdint>

namespace kivo::python {

// Reads an int, or a long that fits 64 bits. False for anything else. Runs no script code and leaves no exception.
inline bool TakeInteger(PyObject *object, int64_t &value) {
    int overflow = 0;
    if (PyInt_Check(object))
        value = PyInt_AS_LONG(object); // they have 64 bits here
    else if (PyLong_Check(object))
        value = PyLong_AsLongLongAndOverflow(object, &overflow);
    else
        return false;
    return !overflow;
}

} // namespace kivo::python
