#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Lists the running processes on the loader thread. Calls `callable` in a later frame, with a tuple that has a tuple of
// one path for each process.
void ListProcesses(PyObject *callable);

} // namespace kivo::python
