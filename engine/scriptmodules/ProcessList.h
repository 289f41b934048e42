#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Lists the machine's running programs on the loader thread. In a later frame the callable gets them: a tuple with a
// tuple of one path for each.
void ListProcesses(PyObject *callable);

} // namespace kivo::python
