#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::terrain {

// "terrain.dll" for the module registry. Always the same object.
IModule *GetModule();
// Called when scripts load the library. Creates the script module `terrain`, or returns null if that fails.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::terrain
