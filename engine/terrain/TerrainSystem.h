#pragma once

#include "engine/terrain/ITerrainSystem.h"

#include <vector>

namespace kivo::terrain {

class Terrain;

class TerrainSystem final : public ITerrainSystem {
public:
    static TerrainSystem &Instance();

    ITerrain *CreateTerrain(const char *path, world::IScene *scene) override;
    void SetWaterTechnique(uint32_t kind) override;
    bool IsUsable(const char *path) const override;
    // Called when a terrain is deleted.
    void Remove(Terrain &terrain) { std::erase(terrains_, &terrain); }

private:
    TerrainSystem();

    uint32_t waterKind_;
    std::vector<Terrain *> terrains_; // owned by their scenes
};

} // namespace kivo::terrain
