#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::collision {

// "collision.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library: makes the script module `collision`. Null when that fails.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::collision
