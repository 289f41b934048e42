#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/SmallVector.h"
#include "engine/world/model/IModelLighting.h"
#include "engine/world/model/RenderOrder.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

class ISpaceObject;

// Sub-meshes of one mesh that are drawn together, as one render context.
struct MeshBatch {
    std::unique_ptr<render::IRenderContext> item;
    const RenderOrder *first = nullptr;
    bool isTransparent = false;
    bool isInstancing = false; // the shader reads the transform from an instance record
};

// Turns a model's meshes into render contexts. It creates them at the first draw and keeps them. While nothing changes,
// each query costs only a comparison. Main thread only.
//
// Cached data   Becomes outdated by                                          Updated by
//   traits      the material epoch; everything that makes states outdated    UpdateTraits
//   batches     segments, materials, OnSubMeshesChanged                      Update
//   states      the material epoch; batches, InvalidateStates                Update
//   place       InvalidatePlace                                              Place, every Update
//   vertices    OnVerticesChanged                                            Update
//
// Each of these changes also invalidates the draw that the scene's view has stored for the model.
class MeshRenderer final : render::IMaterialGroupCallback {
public:
    // What Update needs to know about the model.
    struct Placement {
        render::InstanceRecord record;
        bool isMirrored = false;
        bool isAffectedByCamera = true;
        uint8_t stencilRef = 0;
    };

    explicit MeshRenderer(ISpaceObject &owner) : owner_(owner) {}
    ~MeshRenderer() override { Clear(); }

    // --- Meshes. Remove a segment before you delete it

    void AddSegment(MeshSegment &segment);
    void RemoveSegment(MeshSegment &segment);
    // Also releases the material group.
    void Clear();
    // The sub-meshes of all segments, in the order of the segments.
    std::span<RenderOrder *const> GetRenderRecords() const { return records_.View(); }
    // Returns null if `index` is out of range.
    RenderOrder *GetRenderRecord(uint32_t index) const {
        const auto records = GetRenderRecords();
        return index < records.size() ? records[index] : nullptr;
    }

    // --- Materials

    // The shader level of the model's materials. Set it before you add the first mesh.
    void SetMaterialLevel(int32_t level) { materialLevel_ = level; }
    int32_t GetMaterialLevel() const { return materialLevel_; }
    // Creates the group at the first call. Until then, the model uses the materials of its meshes directly.
    render::IMaterialGroup &GetMaterialGroup();
    bool HasOwnMaterials() const { return group_ && group_->IsCopyEnabled(); }
    // Sets how opaque the model is while it fades. A fading model has its own materials.
    void SetOpacity(float share) {
        if (group_ || (share < 1 && !GetRenderRecords().empty())) GetMaterialGroup().SetOpacity(share);
    }
    // If the model shares its materials, it goes on sharing them with models that have the same macros.
    void SetMacro(const char *name, const char *value);

    // --- Changes

    // Call when any field of a render record has changed.
    void OnSubMeshesChanged() { Invalidate(kBatches); }
    void OnVerticesChanged() {
        stale_ |= kVertices, freshEpoch_ = kNever;
        InvalidateDraw();
    }
    void InvalidateStates() { Invalidate(kStates); }
    void InvalidatePlace() {
        isPlaced_ = false;
        InvalidateDraw();
    }
    // The next change calls SpaceNode::InvalidateDraw on the owner's node.
    void Watch() { isWatched_ = true; }
    void InvalidateDraw() {
        if (isWatched_) NotifyNode();
    }

    // --- Every frame. Hot path

    bool AreTraitsFresh() const { return traitsEpoch_ == render::MaterialEpoch::Get(); }
    void UpdateTraits();
    bool IsTransparent() const { return isTransparent_; }
    // True if all sub-meshes are visible, and their shaders support instancing.
    bool IsInstancing() const { return isInstancing_; }
    BakedLightNeeds GetBakedLightNeeds() const { return bakedLightNeeds_; }

    bool IsFresh() const { return isPlaced_ && IsFreshButForPlace(); }
    bool IsFreshButForPlace() const { return freshEpoch_ == render::MaterialEpoch::Get(); }
    // True if the model is a single opaque draw with these lights, and if at most its place is outdated.
    bool IsSettled(const render::ILightUsage *lights) const {
        return onlyItem_ && IsFreshButForPlace() && traitsEpoch_ == freshEpoch_ && lights == lights_ && !lightOrder_;
    }
    render::IRenderContext *GetOnlyItem() const { return onlyItem_; }
    void Update(const Placement &placement);
    // Sufficient if the model has only moved.
    void Place(const math3d::Matrix &world);
    // Both may be null, and must stay valid until they are replaced.
    void SetLights(const render::ILightUsage *lights, const render::LightOrder *order) {
        if (lights != lights_ || order != lightOrder_) ChangeLights(lights, order);
    }
    // Takes effect at the next draw, because the current frame may already contain the model.
    void InvalidateLights() {
        lights_ = nullptr, lightOrder_ = nullptr;
        InvalidateStates();
    }
    void Draw(render::ISceneContext &context, RenderPass pass) const {
        if (!onlyItem_) return DrawBatches(context, pass);
        if (pass == RenderPass::Opaque) context.AddRenderContext(*onlyItem_);
    }
    // As of the last Update.
    std::span<const MeshBatch> GetBatches() const { return batches_; }

private:
    static constexpr uint64_t kNever = render::MaterialEpoch::kNever;
    enum Stale : uint8_t { kBatches = 1, kStates = 2, kVertices = 4 };

    void Invalidate(Stale what) {
        stale_ |= what, freshEpoch_ = traitsEpoch_ = kNever;
        InvalidateDraw();
    }
    void NotifyNode();
    void OnMaterialsChanged() override;
    void MakeGroup();
    void RefillGroup();
    void NumberSlots();
    render::IMaterial *FindMaterial(const RenderOrder &record) const;
    void BuildBatches();
    void AddBatch(std::vector<MeshBatch> &spare, const RenderOrder &first, std::span<const uint32_t> subMeshes);
    void UpdateStates(const Placement &placement);
    void ChangeLights(const render::ILightUsage *lights, const render::LightOrder *order);
    void DrawBatches(render::ISceneContext &context, RenderPass pass) const;

    uint64_t freshEpoch_ = kNever, traitsEpoch_ = kNever;
    render::IRenderContext *onlyItem_ = nullptr; // set if the model is a single opaque draw without instancing
    const render::ILightUsage *lights_ = nullptr;
    const render::LightOrder *lightOrder_ = nullptr;
    bool isPlaced_ = false;
    bool isTransparent_ = false, isInstancing_ = false;
    BakedLightNeeds bakedLightNeeds_;
    uint8_t stale_ = 0;
    bool isWatched_ = false;

    ISpaceObject &owner_;
    uint64_t statesEpoch_ = kNever;
    std::vector<MeshBatch> batches_;
    std::unique_ptr<render::InstanceRecord> ownRecord_; // for the batches that use instancing
    render::SmallVector<MeshSegment *> segments_;
    render::SmallVector<RenderOrder *> records_;
    render::MaterialGroupPtr group_;
    int32_t materialLevel_ = 0;
};

} // namespace kivo::world
