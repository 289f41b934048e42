#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::physics2d {

// "physics2d.dll" for the module registry. Always the same object.
IModule *GetModule();
// Called when scripts load the library. Creates the script module `physics2d`, or returns null before Init.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::physics2d
