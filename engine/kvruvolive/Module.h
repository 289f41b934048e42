#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::ruvolive {

// Returns the module "kvruvolive.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the script module `ruvolive`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::ruvolive
