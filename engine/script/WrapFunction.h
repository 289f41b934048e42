#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Puts the function, whose entry lasts as long as the process, in the place of a module's own of that name. It gets the
// original as its `self`, and the arguments as they come.
void WrapFunction(const char *module, PyMethodDef &function);

} // namespace kivo::python
