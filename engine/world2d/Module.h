#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::world2d {

// "world2d.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library: makes the module `world2d`. Null before the Init of the above.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::world2d
