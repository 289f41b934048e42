#pragma once

#include "engine/script/Interpreter.h"

namespace kivo::python {

// client.added_window: a second window beside the game's own, as game3d.added_window.
void AddAddedWindowType(PyObject *game3d);

} // namespace kivo::python
