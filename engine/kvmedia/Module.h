#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::media {

// Returns the module "kvmedia.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the script module `media`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::media
