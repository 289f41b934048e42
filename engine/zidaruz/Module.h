#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::zidaruz {

// Returns the module "zidaruz.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the script module `zidaruz`. Null before GetModule has
// been called.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::zidaruz
