#include "engine/world/model/MeshRenderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/material/IShaderMacro.h"
#include "engine/render/material/ITechnique.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelStates.h"

namespace kivo::world {

using common::g_interfaces;
using render::IRenderContext;
using render::TransparentMode;

namespace {

// Scripts and effects have the controllers above it.
constexpr int32_t kEngineController = 0;

// By the technique that is compiled, whatever its macros have been told since.
bool HasInstancingShader(const render::IMaterial *material) {
    const render::ITechnique *technique = material ? material->GetTechnique() : nullptr;
    const char *type = technique ? technique->GetMacroSet()->GetMacro("INSTANCE_TYPE") : nullptr;
    return type && std::string_view(type) != "INSTANCE_TYPE_NONE";
}

bool IsDrawn(const RenderOrder &record) {
    return record.isVisible && record.material &&
           record.segment->GetMeshData().GetVertexData().ranges[record.subMesh].triangleCount > 0;
}

bool AreDrawnAlike(const RenderOrder &a, const RenderOrder &b) {
    return a.material == b.material && a.level == b.level && a.bias == b.bias &&
           a.isForcedTransparent == b.isForcedTransparent;
}

// What does not write depth leaves the marks of what lies behind it.
bool WritesStencil(const RenderOrder &record) {
    const TransparentMode mode = record.material->GetTransparentMode();
    return !record.IsTransparent() || mode == TransparentMode::AlphaRWZ || mode == TransparentMode::AlphaRWZTest;
}

void SetSamplers(IRenderContext &item, const RenderOrder &record) {
    const render::ITechnique *technique = record.material->GetTechnique();
    for (uint32_t stage = 0; technique && stage < IRenderContext::kStageCount; ++stage)
        item.SetSamplerStatesShared(stage, technique->GetSamplerParam(stage) >= 0 ? record.sampler : nullptr);
}

} // namespace

// --- Meshes and materials

render::IMaterialGroup &MeshRenderer::GetMaterialGroup() {
    if (!group_) {
        group_ = g_interfaces.renderer->CreateMaterialGroup();
        group_->SetCallback(this);
    }
    return *group_;
}

void MeshRenderer::AddSegment(MeshSegment &segment) {
    segments_.push_back(&segment);
    for (RenderOrder &record : segment.GetSubMeshes()) records_.push_back(&record);
    AppendMaterials(segment);
}

// The group answers with OnMaterialsChanged.
void MeshRenderer::AppendMaterials(MeshSegment &segment) {
    const int32_t base = GetMaterialGroup().GetMaterialCount();
    for (RenderOrder &record : segment.GetSubMeshes())
        record.groupSlot = base + int32_t(segment.GetMeshData().GetSubMeshMtlSlot(record.subMesh));
    group_->AddData(segment.GetMaterials().materials.get());
}

void MeshRenderer::RemoveSegment(MeshSegment &segment) {
    const auto found = std::ranges::find(segments_, &segment);
    if (found == segments_.end()) return;
    // At once: the frame may have them already.
    batches_.clear();
    onlyItem_ = nullptr;
    Invalidate(kBatches);

    const int32_t before = group_->GetMaterialCount();
    group_->RemoveData(int32_t(found - segments_.begin()));
    std::erase_if(records_, [&](const RenderOrder *record) { return record->segment == &segment; });
    for (auto later = segments_.erase(found); later != segments_.end(); ++later)
        for (RenderOrder &record : (*later)->GetSubMeshes()) record.groupSlot -= before - group_->GetMaterialCount();
}

void MeshRenderer::Clear() {
    batches_.clear();
    onlyItem_ = nullptr;
    records_.clear();
    segments_.clear();
    Invalidate(kBatches);
    if (!group_) return;
    // A script may hold it for longer.
    group_->SetCallback(nullptr);
    group_.reset();
}

void MeshRenderer::OnMaterialsChanged() {
    for (RenderOrder *record : records_) {
        render::IMaterial *material = group_->GetMaterial(record->groupSlot);
        if (!material) {
            common::LogError("%s invalid material in mtl slot!", record->segment->GetMeshData().GetName().c_str());
            continue;
        }
        record->material = Hold(material);
        record->sampler = GetModelSampler();
    }
    Invalidate(kBatches);
}

void MeshRenderer::SetMacro(const char *name, const char *value) {
    if (HasOwnMaterials()) {
        const auto differs = [&](const RenderOrder *record) {
            return DiffersInMacro(record->material.get(), name, value);
        };
        if (std::ranges::none_of(records_, differs)) return;
        group_->GetController(kEngineController)->SetMacro(name, value);
        return group_->RebuildTechniques();
    }
    bool isChanged = false;
    for (MeshSegment *segment : segments_) isChanged |= segment->SetMacro(name, value);
    if (isChanged) RefillGroup();
}

// A variant has as many materials as the one before it, so the slots stay.
void MeshRenderer::RefillGroup() {
    group_->SetCallback(nullptr);
    group_->Clear();
    for (const MeshSegment *segment : segments_) group_->AddData(segment->GetMaterials().materials.get());
    group_->SetCallback(this);
    OnMaterialsChanged();
}

// --- A frame

void MeshRenderer::UpdateTraits() {
    traitsEpoch_ = render::MaterialEpoch::Get();
    isTransparent_ = std::ranges::any_of(records_, &RenderOrder::IsTransparent);
    isInstancing_ = std::ranges::all_of(records_, [](const RenderOrder *record) {
        return record->isVisible && HasInstancingShader(record->material.get());
    });
    const auto any = [&](bool (render::IMaterial::*asks)() const) {
        return std::ranges::any_of(
            records_, [&](const RenderOrder *record) { return record->material && (*record->material.*asks)(); });
    };
    bakedLightNeeds_ = {any(&render::IMaterial::IsSHEnabled), any(&render::IMaterial::IsDynamicGIEnabled),
                        any(&render::IMaterial::IsCubeLightEnabled)};
}

void MeshRenderer::Update(const Placement &placement) {
    freshEpoch_ = render::MaterialEpoch::Get();
    const uint8_t stale = std::exchange(stale_, 0);
    if (stale & kBatches) BuildBatches();
    if (stale & (kBatches | kStates) || statesEpoch_ != freshEpoch_) UpdateStates(placement);
    if (stale & kVertices) std::ranges::for_each(segments_, &MeshSegment::UploadVertices);
    if (ownRecord_) *ownRecord_ = placement.record;
    Place(placement.record.world);
}

void MeshRenderer::Place(const math3d::Matrix &world) {
    isPlaced_ = true;
    for (const MeshBatch &batch : batches_) batch.item->SetWorldMatrix(world);
    if (ownRecord_) ownRecord_->world = world;
}

void MeshRenderer::BuildBatches() {
    std::vector<MeshBatch> spare = std::exchange(batches_, {});
    std::vector<uint32_t> members;
    for (MeshSegment *segment : segments_) {
        const std::span<RenderOrder> records = segment->GetSubMeshes();
        const bool mayMerge = segment->SharesVertices() && segment->GetBonePalette().empty();
        std::vector<bool> isTaken(records.size());
        for (const RenderOrder &first : records) {
            if (isTaken[first.subMesh] || !IsDrawn(first)) continue;
            members = {first.subMesh};
            for (const RenderOrder &other : records.subspan(first.subMesh + 1)) {
                if (!mayMerge || !AreDrawnAlike(first, other) || !IsDrawn(other)) continue;
                members.push_back(other.subMesh);
                isTaken[other.subMesh] = true;
            }
            AddBatch(spare, first, members);
        }
    }
    if (batches_.size() < records_.size())
        common::LogPrint(common::LogLevel::FrameTrace, "[%s] SubMesh (%d) Batch (%d)",
                         segments_.front()->GetMeshData().GetName().c_str(), int(records_.size()),
                         int(batches_.size()));
}

void MeshRenderer::AddBatch(std::vector<MeshBatch> &spare, const RenderOrder &first,
                            std::span<const uint32_t> subMeshes) {
    // Those that a frame has already go on showing what they did.
    const auto old = std::ranges::find(spare, &first, &MeshBatch::first);
    std::unique_ptr<IRenderContext> item = old != spare.end() ? std::move(old->item) : nullptr;
    if (!item) {
        item = g_interfaces.renderer->CreateRenderContext();
        item->SetName2(
            (first.segment->GetMeshData().GetName().c_str() + (':' + std::to_string(first.subMesh))).c_str());
    }
    item->SetMaterial(first.material.get());
    if (first.segment->Bind(*item, subMeshes)) batches_.push_back({std::move(item), &first});
}

void MeshRenderer::UpdateStates(const Placement &placement) {
    statesEpoch_ = freshEpoch_;
    for (MeshBatch &batch : batches_) {
        IRenderContext &item = *batch.item;
        const RenderOrder &record = *batch.first;
        batch.isTransparent = record.IsTransparent();
        batch.isInstancing = HasInstancingShader(record.material.get());
        if (batch.isInstancing && !ownRecord_) ownRecord_ = std::make_unique<render::InstanceRecord>();

        item.SetOwner(placement.owner);
        item.SetEffectTechnique(g_interfaces.renderer->CreateDeferredTechnique(*record.material).get());
        item.SetSortLayer(record.GetSortLayer());
        item.SetCullMode(record.isMirrored != placement.isMirrored ? fx::CullFront : fx::CullBack);
        item.SetAffectByCamera(placement.isAffectedByCamera);
        item.SetLightUsage(lights_, lightOrder_);
        item.SetStencilStatesShared(WritesStencil(record) ? GetModelStencilStates() : nullptr);
        item.SetStencilRef(placement.stencilRef);
        item.GetGeometry().SetUserFlag(placement.stencilRef);
        SetSamplers(item, record);
    }
    const bool isPlain = batches_.size() == 1 && !batches_[0].isTransparent && !batches_[0].isInstancing;
    onlyItem_ = isPlain ? batches_[0].item.get() : nullptr;
}

void MeshRenderer::ChangeLights(const render::ILightUsage *lights, const render::LightOrder *order) {
    lights_ = lights;
    lightOrder_ = order;
    for (const MeshBatch &batch : batches_) batch.item->SetLightUsage(lights, order);
}

void MeshRenderer::DrawBatches(render::ISceneContext &context, RenderPass pass) const {
    for (const MeshBatch &batch : batches_) {
        if (batch.isTransparent != (pass == RenderPass::Transparent)) continue;
        if (batch.isInstancing) batch.item->SetInstances({ownRecord_.get(), 1});
        context.AddRenderContext(*batch.item);
    }
}

} // namespace kivo::world
