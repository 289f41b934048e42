#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::world2d {

// "world2d.dll" for the module registry. Always the same object.
IModule *GetModule();
// Called when scripts load the library. Creates the script module `world2d`, or returns null before the module's Init.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::world2d
