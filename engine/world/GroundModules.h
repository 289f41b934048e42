#pragma once

namespace kivo::detour {
class IPyDetour;
}
namespace kivo::terrain {
class IPyTerrainSys;
}

namespace kivo::world {

// The modules that give scenes their ground, as the world has found them at its start. Null where one is missing.
struct GroundModules {
    terrain::IPyTerrainSys *pyTerrain = nullptr;
    detour::IPyDetour *pyDetour = nullptr;
};

inline GroundModules g_groundModules;

} // namespace kivo::world
