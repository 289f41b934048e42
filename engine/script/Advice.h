#pragma once

#include "engine/script/Interpreter.h"

#include <string>

namespace kivo::python {

// Returns a hint to log below an exception if the interpreter's message does not name the cause: why a module cannot be
// imported, that a script of the game hides the module that is meant, or that the script is not Python 2.7. Empty if
// there is nothing to add.
std::string Advise(PyObject *type, PyObject *value, PyObject *traceback);

} // namespace kivo::python
