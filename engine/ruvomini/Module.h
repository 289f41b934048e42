#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::ruvomini {

// "ruvomini.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It makes the module `ruvomini`; null before the module object is there.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::ruvomini
