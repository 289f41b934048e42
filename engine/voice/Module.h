#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::voice {

// Returns the module "voice.dll" for the module registry. Always the same object.
IModule *GetModule();
// The entry point for scripts that load the library. Creates the script module `voice`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::voice
