#pragma once

#include "engine/script/Interpreter.h"

#include <string>

namespace kivo::python {

// What the interpreter's own words about an exception leave out: why a module does not come, or is not the one that is
// meant. Empty when there is nothing to add.
std::string Advise(PyObject *type, PyObject *value, PyObject *traceback);

} // namespace kivo::python
