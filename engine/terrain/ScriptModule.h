#pragma once

#include "engine/terrain/ITerrainSystem.h"

namespace kivo::terrain {

// Creates the script module `terrain`, which is empty, and the type of `scene.terrain`.
bool CreateScriptModule();
IPyTerrainSys &GetPyTerrainSys();

} // namespace kivo::terrain
