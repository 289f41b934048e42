#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::world {

// Returns "world.dll" for the module registry. Always the same object.
IModule *GetModule();
// Called when scripts load the library. Creates the script module "world".
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::world
