#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::social {

// Returns the module "social.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the module `social`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::social
