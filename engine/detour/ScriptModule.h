#pragma once

#include "engine/detour/IDetourSystem.h"

namespace kivo::detour {

// Creates the script module `detour` with its only type.
bool CreateScriptModule();
IPyDetour &GetPyDetour();

} // namespace kivo::detour
