// Batching: many models in one draw.

#include "engine/world/WorldState.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/Model.h"

namespace kivo::world {

void Model::SetInstancingEnable(bool allowed) {
    isBatchingAllowed_ = allowed;
    renderer_.InvalidateStates();
}

void Model::DisableInstancing() {
    isBatchingDisabled_ = true;
    renderer_.InvalidateStates();
}

// All models of a batch are drawn like the first one. So they may only differ in what their instance records contain.
void Model::UpdateTraits() {
    renderer_.UpdateTraits();
    const WorldSettings &settings = g_worldSettings;
    const bool mayBatch = settings.mergeStaticModel && (GetSubmeshCount() == 1 || settings.subMeshBatching) &&
                          isBatchingAllowed_ && !isBatchingDisabled_ && !hasRendererColor_ && !showsTechniques_;
    isBatched_ = mayBatch && renderer_.IsInstancing() && !renderer_.IsTransparent() && segments_.size() == 1 &&
                 segments_[0]->SharesVertices() && !renderer_.HasOwnMaterials() && !usesNearestLight_ &&
                 !renderer_.GetBakedLightNeeds().WantsCube() && !NeedsUpdate() && GetSpaceNode() && !IsCastShadow() &&
                 GetInstanceCount() == 0;
    batch_ = {};
    if (!isBatched_) return;

    const RenderOrder &first = *renderer_.GetRenderRecord(0);
    const bool switches[] = {true, isMirrored_, IsAffectByCamera(), IsDecalReceivable(), IsReceiveShadow()};
    uint64_t key = uint64_t(uint32_t(lightChannel_)) << 16 | uint64_t(first.level) << 8 | first.bias;
    for (const bool isOn : switches) key = key << 1 | isOn;
    batch_ = {key, GetMeshData(0), &segments_[0]->GetMaterials()};
}

InstanceBatch Model::GetInstanceBatch() {
    RefreshTraits();
    return batch_;
}

} // namespace kivo::world
