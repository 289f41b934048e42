#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::zidaruz {

// "zidaruz.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library: makes the script module `zidaruz`. Null before GetModule has been called.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::zidaruz
