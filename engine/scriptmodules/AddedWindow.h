#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// Adds the type client.added_window to the module game3d: a second window next to the game's own.
void AddAddedWindowType(PyObject *game3d);

} // namespace kivo::python
