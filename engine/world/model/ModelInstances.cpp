/*
 * Lets one model stand for many instances, described by records that Model::Extras stores together
 * with their light maps and an optional clone node for each. SetInstances replaces all three
 * lists, so that records and clone nodes share their indices, and then refreshes what depends on
 * them: mirroring, render states, visibility and collision.
 */
#include "engine/render/effect/IShaderMacro.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelCollision.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using render::InstanceRecord;

void Model::SetInstances(std::span<const InstanceRecord> records) {
    ISpaceNode *node = GetSpaceNode();
    // The entry is off while the list changes, so that the node comes back with the new instances.
    if (node) node->EnableVisibilityEntry(false);
    Extras &extras = GetExtras();
    std::vector<render::TexturePtr> lightMaps;
    // Only neighbours are compared, so light maps A, A, B, A are held as A, B, A. The new list is
    // complete before the old one goes, so a texture in both is held throughout.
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
    // A single submesh of the first segment whose material lacks the macro is enough to leave the
    // type unchanged.
    if (type == instanceType_ || segments_.empty() || !std::ranges::all_of(segments_[0]->GetSubMeshes(), canDo)) return;
    if (size_t(type) < std::size(kValues)) SetMacro("INSTANCE_TYPE", kValues[size_t(type)]);
    instanceType_ = type;
}

bool Model::SetCloneNode(uint32_t instance, ISpaceNode *node) {
    // Without extras the count is 0, so this check also guards the access to extras_ below.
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
    // A negative index asks for the model itself: its node's matrix, or identity without a node,
    // and its light map region. Other indices must be below GetInstanceCount.
    if (instance >= 0) {
        out = extras_->instances[size_t(instance)];
        return;
    }
    out = {};
    const SpaceNode *node = SpaceNode::Of(GetSpaceNode());
    out.world = node ? node->GetWorldMatrix() : math3d::kIdentity;
    if (!extras_) return;
    out.lightMapRect = extras_->lightMapRegion.rect;
    out.lightMapScale = extras_->lightMapRegion.scale;
}

} // namespace kivo::world
