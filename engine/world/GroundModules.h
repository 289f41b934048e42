#pragma once

namespace kivo::detour {
class IPyDetour;
}
namespace kivo::terrain {
class IPyTerrainSys;
}

namespace kivo::world {

// The modules that provide the ground of scenes, set when the world module starts. Null if a module is missing.
struct GroundModules {
    terrain::IPyTerrainSys *pyTerrain = nullptr;
    detour::IPyDetour *pyDetour = nullptr;
};

inline GroundModules g_groundModules;

} // namespace kivo::world
