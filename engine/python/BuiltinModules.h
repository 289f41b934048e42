#pragma once

namespace kivo::python {

// Creates the engine's script modules, in the order of the table in BuiltinModules.cpp. Called while the interpreter
// starts.
void CreateBuiltinModules();

} // namespace kivo::python
