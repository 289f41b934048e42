#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/pipeline/OneOrMany.h"
#include "engine/world/model/IModelLighting.h"
#include "engine/world/model/RenderOrder.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::world {

class ISpaceObject;

// The sub-meshes of one mesh that leave as one render context.
struct MeshBatch {
    std::unique_ptr<render::IRenderContext> item;
    const RenderOrder *first = nullptr;
    bool isTransparent = false;
    bool isInstancing = false; // its shader takes the place from an instance record
};

// Turns a model's meshes into render contexts, which it makes when they are first drawn and keeps. A frame in which
// nothing has changed costs a comparison for each question. Main thread only.
//
// What is stale        Who says so                                              Who makes it fresh
//   traits             the material epoch; all that makes the states stale      UpdateTraits
//   batches            segments, materials, OnSubMeshesChanged                  Update
//   states             the material epoch; batches, InvalidateStates            Update
//   place              InvalidatePlace                                          Place, every Update
//   vertices           OnVerticesChanged                                        Update
//
// Each of these also ends what the scene's view has noted of the model's draw.
class MeshRenderer final : render::IMaterialGroupCallback {
public:
    // What Update needs to know of the model.
    struct Placement {
        render::InstanceRecord record;
        bool isMirrored = false;
        bool isAffectedByCamera = true;
        uint8_t stencilRef = 0;
    };

    explicit MeshRenderer(ISpaceObject &owner) : owner_(owner) {}
    ~MeshRenderer() override { Clear(); }

    // --- Meshes, which it borrows

    void AddSegment(MeshSegment &segment);
    void RemoveSegment(MeshSegment &segment);
    // Also lets go of the material group.
    void Clear();
    // Of all segments in their order.
    std::span<RenderOrder *const> GetRenderRecords() const { return records_.View(); }
    // Null behind the last.
    RenderOrder *GetRenderRecord(uint32_t index) const {
        const auto records = GetRenderRecords();
        return index < records.size() ? records[index] : nullptr;
    }

    // --- Materials

    // Before the first mesh: the shader level of its materials.
    void SetMaterialLevel(int32_t level) { materialLevel_ = level; }
    int32_t GetMaterialLevel() const { return materialLevel_; }
    // Made for the first who asks. Without it the materials are those of the meshes.
    render::IMaterialGroup &GetMaterialGroup();
    bool HasOwnMaterials() const { return group_ && group_->IsCopyEnabled(); }
    // What fading leaves of it. Meanwhile it has materials of its own.
    void SetOpacity(float share) {
        if (group_ || (share < 1 && !GetRenderRecords().empty())) GetMaterialGroup().SetOpacity(share);
    }
    // Keeps sharing them, if it does, with the models that have the same macros.
    void SetMacro(const char *name, const char *value);

    // --- Changes

    // Any field of a render record.
    void OnSubMeshesChanged() { Invalidate(kBatches); }
    void OnVerticesChanged() {
        stale_ |= kVertices, freshEpoch_ = kNever;
        ForgetDraw();
    }
    void InvalidateStates() { Invalidate(kStates); }
    void InvalidatePlace() {
        isPlaced_ = false;
        ForgetDraw();
    }
    // The owner's node hears of the next change.
    void Watch() { isWatched_ = true; }
    void ForgetDraw() {
        if (isWatched_) TellNode();
    }

    // --- A frame. Hot

    bool AreTraitsFresh() const { return traitsEpoch_ == render::MaterialEpoch::Get(); }
    void UpdateTraits();
    bool IsTransparent() const { return isTransparent_; }
    // All of it is shown, and by shaders that draw many instances at once.
    bool IsInstancing() const { return isInstancing_; }
    BakedLightNeeds GetBakedLightNeeds() const { return bakedLightNeeds_; }

    bool IsFresh() const { return isPlaced_ && IsFreshButForPlace(); }
    bool IsFreshButForPlace() const { return freshEpoch_ == render::MaterialEpoch::Get(); }
    // One opaque draw that has these lights, and nothing but its place may be stale.
    bool IsSettled(const render::ILightUsage *lights) const {
        return onlyItem_ && IsFreshButForPlace() && traitsEpoch_ == freshEpoch_ && lights == lights_ && !lightOrder_;
    }
    render::IRenderContext *GetOnlyItem() const { return onlyItem_; }
    void Update(const Placement &placement);
    // All that a move needs.
    void Place(const math3d::Matrix &world);
    // Both are borrowed, and may be null.
    void SetLights(const render::ILightUsage *lights, const render::LightOrder *order) {
        if (lights != lights_ || order != lightOrder_) ChangeLights(lights, order);
    }
    // From its next draw on: the frame may have it already.
    void ForgetLights() {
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
        ForgetDraw();
    }
    void TellNode();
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
    render::IRenderContext *onlyItem_ = nullptr; // of a model that is one opaque draw at its own place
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
    std::unique_ptr<render::InstanceRecord> ownRecord_; // for the batches that are instancing
    render::OneOrMany<MeshSegment *> segments_;
    render::OneOrMany<RenderOrder *> records_;
    render::MaterialGroupPtr group_;
    int32_t materialLevel_ = 0;
};

} // namespace kivo::world
