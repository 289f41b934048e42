#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::voice {

// "voice.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It has no script module yet.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::voice
