#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::ruvomini {

// Returns the module "ruvomini.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the module `ruvomini`. Null before the module object
// exists.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::ruvomini
