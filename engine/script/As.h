#pragma once

#include "engine/script/Type.h"

namespace kivo::python {

// The value of a script object of T's type. Null for any other, for null, and while that type has not been registered.
template <class T>
const T *As(PyObject *value) {
    return value && g_type<T> && PyObject_TypeCheck(value, g_type<T>) ? &Instance<T>::Of(value) : nullptr;
}

} // namespace kivo::python
