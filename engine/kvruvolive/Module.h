#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::ruvolive {

// "kvruvolive.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It makes the script module `ruvolive`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::ruvolive
