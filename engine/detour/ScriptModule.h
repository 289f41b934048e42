#pragma once

#include "engine/detour/IDetourSystem.h"

namespace kivo::detour {

// The module `detour`, with its one type.
bool CreateScriptModule();
IPyDetour &GetPyDetour();

} // namespace kivo::detour
