#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::voice {

// "voice.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library: makes the script module `voice`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::voice
