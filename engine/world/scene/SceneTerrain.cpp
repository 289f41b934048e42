// A scene's terrain and navigation, and how far it reaches.

#include "engine/common/log/LogPrint.h"
#include "engine/detour/IDetourSystem.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scenefile/ChunkGrid.h"
#include "engine/world/scenefile/SceneFiles.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

void Scene::SetTerrain(terrain::ITerrain *terrain) {
    if (terrain && terrain_ && terrain != terrain_) return common::LogError("Scene already has terrain in it!");
    terrain_ = terrain;
    if (terrain_) terrain_->SetMacros(look_.GetMacros());
}

void Scene::SetTerrainVisible(bool visible) {
    if (terrain_) terrain_->SetVisible(visible);
}

detour::ISceneDetour *Scene::GetDetourScene(bool create) {
    if (detourScene_ || !create || isReleased_) return detourScene_;
    if (detour::IDetourSystem *system = common::g_interfaces.detour)
        return detourScene_ = system->CreateSceneDetour(this);
    common::LogWarning("IDetourSystem invalid, can't build collision detection for this scene");
    return nullptr;
}

void Scene::GetSize(math3d::Vector3 &max, math3d::Vector3 &min) const {
    const ChunkGrid *grid = files_->GetGrid();
    AABB chunks = AABB().SetEmpty();
    const auto add = [&](int32_t x, int32_t z) {
        const math3d::Vector3 center = grid->GetCenter({x, z});
        chunks.min = Min(chunks.min, center), chunks.max = Max(chunks.max, center);
    };
    if (const auto range = grid && terrain_ ? terrain_->GetRange() : std::nullopt)
        add(range->columnBegin, range->rowBegin), add(range->columnEnd, range->rowEnd);
    for (int32_t z = -ChunkGrid::kReach; grid && z < ChunkGrid::kReach; ++z)
        for (int32_t x = -ChunkGrid::kReach; x < ChunkGrid::kReach; ++x)
            if (grid->HasChunk({x, z})) add(x, z);
    if (chunks.min.x > chunks.max.x) return void(GetBounding(max, min));
    const math3d::Vector3 half = {grid->GetSize(0) / 2, 0, grid->GetSize(0) / 2};
    max = chunks.max + half, min = chunks.min - half;
}

} // namespace kivo::world
