#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::social {

// "social.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It makes the module `social`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::social
