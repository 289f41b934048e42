#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::physics2d {

// "physics2d.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. Makes the module `physics2d`; null before Init.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::physics2d
