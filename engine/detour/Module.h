#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::detour {

// "detour.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library: makes the module `detour`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::detour
