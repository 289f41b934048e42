#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::app {

// Returns the module "kvapp.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the module `kvapp`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::app
