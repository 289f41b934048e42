#include "engine/terrain/TerrainSystem.h"

#include "engine/game/IResFileSystem.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/terrain/Terrain.h"

namespace kivo::terrain {

TerrainSystem::TerrainSystem() : waterKind_(render::ext::SimpleWater) {}

TerrainSystem &TerrainSystem::Instance() {
    static TerrainSystem &system = *new TerrainSystem;
    return system;
}

ITerrain *TerrainSystem::CreateTerrain(const char *path, world::IScene *scene) {
    if (!path || !scene) return nullptr;
    if (scene->GetTerrain()) return common::LogError("Scene already has terrain in it!"), nullptr;
    std::string relative;
    common::g_interfaces.resFileSystem->MakeRelativePath(relative, path);
    Terrain *terrain = terrains_.emplace_back(new Terrain(*scene, waterKind_));
    return terrain->Load(relative) ? terrain : nullptr;
}

void TerrainSystem::SetWaterTechnique(uint32_t kind) {
    if (std::exchange(waterKind_, kind) == kind) return;
    for (Terrain *terrain : terrains_) terrain->SetWaterTechnique(kind);
}

} // namespace kivo::terrain
