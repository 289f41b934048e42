#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Single archives in scripts: `package.kpkpackage` reads one, `package.kpkrawwriter` puts one together.
void AddPackageTypes(PyObject *module);

} // namespace kivo::python
