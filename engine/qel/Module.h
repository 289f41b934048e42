#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::qel {

// Returns the module "qel.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the modules `network` and `_timer`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::qel
