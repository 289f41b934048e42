#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::qel {

// "qel.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. Makes the modules `network` and `_timer`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::qel
