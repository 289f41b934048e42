#include "engine/render/material/IShaderMacro.h"
#include "engine/world/WorldState.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelCollision.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using render::InstanceRecord;

// --- One model in many places

void Model::SetInstances(std::span<const InstanceRecord> records) {
    ISpaceNode *node = GetSpaceNode();
    if (node) node->EnableVisibilityEntry(false);
    Extras &extras = GetExtras();
    std::vector<render::TexturePtr> lightMaps;
    for (const InstanceRecord &record : records)
        if (record.lightMap && (lightMaps.empty() || lightMaps.back().get() != record.lightMap))
            lightMaps.push_back(render::Hold(record.lightMap));
    extras.instances = std::vector(records.begin(), records.end());
    extras.instanceLightMaps = std::move(lightMaps);
    extras.cloneNodes.assign(extras.instances.size(), nullptr);
    UpdateMirroring();
    renderer_.InvalidateStates();
    if (node) node->EnableVisibilityEntry(true);
    if (collision_) collision_->OnInstancesChanged();
}

void Model::SetInstanceType(InstanceType type) {
    static constexpr const char *kValues[] = {"INSTANCE_TYPE_NONE", "INSTANCE_TYPE_PRS", "INSTANCE_TYPE_PRS_LM",
                                              "INSTANCE_TYPE_VEGETATION"};
    const auto canDo = [](const RenderOrder &record) {
        const render::IShaderMacro *macros = record.material ? record.material->GetShaderMacro() : nullptr;
        return macros && macros->GetMacro("INSTANCE_TYPE");
    };
    if (type == instanceType_ || segments_.empty() || !std::ranges::all_of(segments_[0]->GetSubMeshes(), canDo)) return;
    if (size_t(type) < std::size(kValues)) SetMacro("INSTANCE_TYPE", kValues[size_t(type)]);
    instanceType_ = type;
}

bool Model::SetCloneNode(uint32_t instance, ISpaceNode *node) {
    if (instance >= uint32_t(GetInstanceCount())) {
        common::LogError("Invalid clone, can not add clone node");
        return false;
    }
    extras_->cloneNodes[instance] = node;
    return true;
}

ISpaceNode *Model::GetCloneNode(uint32_t instance) const {
    if (instance < uint32_t(GetInstanceCount())) return extras_->cloneNodes[instance];
    common::LogError("Invalid clone, can not get clone node");
    return nullptr;
}

int Model::GetInstanceCount() const { return extras_ ? int(extras_->instances.size()) : 0; }

const math3d::Matrix &Model::GetInstanceMatrix(int instance) const {
    return extras_->instances[size_t(instance)].world;
}

void Model::GetInstanceRecord(int instance, InstanceRecord &out) const {
    if (instance >= 0) {
        out = extras_->instances[size_t(instance)];
        return;
    }
    out = {};
    if (const SpaceNode *node = SpaceNode::Of(GetSpaceNode()))
        out.world = node->GetWorldMatrix();
    else
        out.world.SetIdentity();
    if (!extras_) return;
    out.lightMapRect = extras_->lightMapPlace.rect;
    out.lightMapScale = extras_->lightMapPlace.scale;
}

// --- Many models in one draw

void Model::SetInstancingEnable(bool allowed) {
    isBatchingAllowed_ = allowed;
    renderer_.InvalidateStates();
}

void Model::DisableInstancing() {
    isBatchingDisabled_ = true;
    renderer_.InvalidateStates();
}

// A batch looks like the first of its models, so those may differ only in what a record tells.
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
