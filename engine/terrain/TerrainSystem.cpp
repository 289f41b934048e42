/*
 * Creates terrains for scenes and passes the water technique on to them. The current kind is kept
 * here for terrains created later, and the list of terrains lets a change reach those that already
 * exist.
 */
#include "engine/terrain/TerrainSystem.h"

#include "engine/game/IResFileSystem.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/terrain/Terrain.h"

namespace kivo::terrain {

static std::string GetResourcePath(const char *path) {
    std::string relative;
    common::g_interfaces.resFileSystem->MakeRelativePath(relative, path);
    return relative;
}

TerrainSystem::TerrainSystem() : waterKind_(render::ext::SimpleWater) {}

TerrainSystem &TerrainSystem::Instance() {
    // Never deleted, so its destructor cannot run during static destruction at exit.
    static TerrainSystem &system = *new TerrainSystem;
    return system;
}

ITerrain *TerrainSystem::CreateTerrain(const char *path, world::IScene *scene) {
    if (!path || !scene) return nullptr;
    if (scene->GetTerrain()) return common::LogError("Scene already has terrain in it!"), nullptr;
    Terrain *terrain = terrains_.emplace_back(new Terrain(*scene, waterKind_));
    return terrain->Load(GetResourcePath(path)) ? terrain : nullptr;
}

bool TerrainSystem::IsUsable(const char *path) const {
    // Reads into temporaries, so a file can be checked without a scene.
    TerrainFile file;
    TerrainStyle style;
    return path && Terrain::Read(GetResourcePath(path), file, style);
}

void TerrainSystem::SetWaterTechnique(uint32_t kind) {
    if (std::exchange(waterKind_, kind) == kind) return;
    for (Terrain *terrain : terrains_) terrain->SetWaterTechnique(kind);
}

} // namespace kivo::terrain
