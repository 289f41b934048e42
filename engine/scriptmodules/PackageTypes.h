#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Adds the types for single archives: `package.kpkpackage` reads one, `package.kpkrawwriter` creates one.
void AddPackageTypes(PyObject *module);

} // namespace kivo::python
