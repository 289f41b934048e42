#pragma once

namespace kivo::detour {
class IPyDetour;
}
namespace kivo::terrain {
class IPyTerrainSys;
class ITerrainSystem;
} // namespace kivo::terrain

namespace kivo::world {

// The modules that give scenes their ground, as the world has found them at its start. Null where one is missing.
struct GroundModules {
    terrain::ITerrainSystem *terrain = nullptr;
    terrain::IPyTerrainSys *pyTerrain = nullptr;
    detour::IPyDetour *pyDetour = nullptr;
};

inline GroundModules g_groundModules;

} // namespace kivo::world
