#pragma once

#include "engine/script/Type.h"

namespace kivo::python {

// Returns the T inside a script object. Null if the object is null or of another type, or if T's type has not been
// registered yet.
template <class T>
const T *As(PyObject *value) {
    return value && g_type<T> && PyObject_TypeCheck(value, g_type<T>) ? &Instance<T>::Of(value) : nullptr;
}

} // namespace kivo::python
