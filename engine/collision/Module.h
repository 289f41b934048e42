#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::collision {

// "collision.dll" for the module registry. Always the same object.
IModule *GetModule();
// Called when scripts load the library. Creates the script module `collision`, or returns null if that fails.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::collision
