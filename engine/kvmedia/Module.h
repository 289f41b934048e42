#pragma once

#include "engine/game/ILibraryMgr.h"

namespace kivo::media {

// "kvmedia.dll" for the module registry. Always the same object.
IModule *GetModule();
// For scripts that load the library. It makes the script module `media`.
python::PluginEntry *InitPlugin(game::PythonApiLookup find);

} // namespace kivo::media
