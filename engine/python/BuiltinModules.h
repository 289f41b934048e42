#pragma once

namespace kivo::python {

// Makes the engine's script modules, in the order of the table in BuiltinModules.cpp. While the interpreter starts.
void CreateBuiltinModules();

} // namespace kivo::python
