#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Replaces a module's function of the same name. The new function gets the original as `self`, and the unchanged
// arguments. `function` must exist as long as the process.
void WrapFunction(const char *module, PyMethodDef &function);

} // namespace kivo::python
