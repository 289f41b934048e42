#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::app {

// "kvapp.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It makes the module `kvapp`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::app
