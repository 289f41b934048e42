#include "engine/world/model/MeshRenderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelStates.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::g_interfaces;
using render::IRenderContext;
using render::TransparentMode;

namespace {

// Looks at the compiled technique, because the material's macros may have changed since.
bool HasInstancingShader(const render::IMaterial *material) {
    const render::ITechnique *technique = material ? material->GetTechnique() : nullptr;
    const char *type = technique ? technique->GetMacroSet()->GetMacro("INSTANCE_TYPE") : nullptr;
    return type && std::string_view(type) != "INSTANCE_TYPE_NONE";
}

const SubMeshRange &GetRange(const RenderOrder &record) {
    return record.segment->GetMeshData().GetVertexData().ranges[record.subMesh];
}

bool IsDrawn(const RenderOrder &record) {
    return record.isVisible && record.material && GetRange(record).triangleCount > 0;
}

bool AreDrawnAlike(const RenderOrder &a, const RenderOrder &b) {
    return a.material == b.material && a.level == b.level && a.bias == b.bias &&
           a.isForcedTransparent == b.isForcedTransparent &&
           GetRange(a).hasForeignNormals == GetRange(b).hasForeignNormals;
}

// If a material does not write depth, the stencil values of the objects behind it must stay.
bool WritesStencil(const RenderOrder &record) {
    const TransparentMode mode = record.material->GetDrawnMode();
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
    if (!group_) MakeGroup();
    return *group_;
}

void MeshRenderer::MakeGroup() {
    group_ = g_interfaces.renderer->CreateMaterialGroup();
    group_->SetLevel(materialLevel_);
    for (const MeshSegment *segment : segments_.View()) group_->AddData(segment->GetMaterials().materials.get());
    group_->SetCallback(this);
    const auto differs = [&](const RenderOrder *record) { return record->material.get() != FindMaterial(*record); };
    if (std::ranges::any_of(GetRenderRecords(), differs)) OnMaterialsChanged();
}

void MeshRenderer::AddSegment(MeshSegment &segment) {
    segments_.Append(&segment);
    for (RenderOrder &record : segment.GetSubMeshes()) records_.Append(&record);
    NumberSlots();
    if (group_)
        group_->AddData(segment.GetMaterials().materials.get()); // this calls OnMaterialsChanged
    else if (segment.GetMaterials().SupportsLevel(materialLevel_))
        OnMaterialsChanged();
    else
        MakeGroup();
}

// The group contains the materials of all meshes, one mesh after the other.
void MeshRenderer::NumberSlots() {
    int32_t base = 0;
    for (MeshSegment *segment : segments_.View()) {
        for (RenderOrder &record : segment->GetSubMeshes())
            record.groupSlot = base + int32_t(segment->GetMeshData().GetSubMeshMtlSlot(record.subMesh));
        base += segment->GetMaterials().materials->GetMaterialCount();
    }
}

render::IMaterial *MeshRenderer::FindMaterial(const RenderOrder &record) const {
    if (group_) return group_->GetMaterial(record.groupSlot);
    const MeshSegment &segment = *record.segment;
    return segment.GetMaterials().materials->GetMaterial(
        int32_t(segment.GetMeshData().GetSubMeshMtlSlot(record.subMesh)));
}

void MeshRenderer::RemoveSegment(MeshSegment &segment) {
    std::vector<MeshSegment *> segments(segments_.View().begin(), segments_.View().end());
    const auto found = std::ranges::find(segments, &segment);
    if (found == segments.end()) return;
    // Delete the render contexts right now, because the current frame may already contain them.
    batches_.clear();
    onlyItem_ = nullptr;
    Invalidate(kBatches);

    if (group_) group_->RemoveData(int32_t(found - segments.begin()));
    segments.erase(found);
    segments_.Assign(segments);
    std::vector<RenderOrder *> records(records_.View().begin(), records_.View().end());
    std::erase_if(records, [&](const RenderOrder *record) { return record->segment == &segment; });
    records_.Assign(records);
    NumberSlots();
    if (HasOwnMaterials()) group_->Change([] {}); // the copies may have been needed only for the removed mesh
}

void MeshRenderer::Clear() {
    batches_.clear();
    onlyItem_ = nullptr;
    records_.Assign({});
    segments_.Assign({});
    Invalidate(kBatches);
    if (!group_) return;
    // A script may keep the group alive.
    group_->SetCallback(nullptr);
    group_.reset();
}

void MeshRenderer::OnMaterialsChanged() {
    for (RenderOrder *record : GetRenderRecords()) {
        render::IMaterial *material = FindMaterial(*record);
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
    bool isChanged = false;
    for (MeshSegment *segment : segments_.View()) isChanged |= segment->SetMacro(name, value);
    if (HasOwnMaterials()) {
        for (int32_t position = 0; isChanged && position < int32_t(segments_.View().size()); ++position)
            group_->ReplaceData(position, segments_.View()[size_t(position)]->GetMaterials().materials.get());
        const auto differs = [&](const RenderOrder *record) {
            return DiffersInMacro(record->material.get(), name, value);
        };
        if (std::ranges::none_of(GetRenderRecords(), differs)) return;
        group_->GetController(render::IMaterialGroup::kEngineController)->SetMacro(name, value);
        return group_->RebuildTechniques();
    }
    if (isChanged) RefillGroup();
}

// All variants have the same number of materials, so the slots stay valid.
void MeshRenderer::RefillGroup() {
    const auto suits = [&](const MeshSegment *segment) {
        return segment->GetMaterials().SupportsLevel(materialLevel_);
    };
    if (!group_ && std::ranges::all_of(segments_.View(), suits)) return OnMaterialsChanged();
    if (!group_) return MakeGroup();
    group_->SetCallback(nullptr);
    group_->Clear();
    for (const MeshSegment *segment : segments_.View()) group_->AddData(segment->GetMaterials().materials.get());
    group_->SetCallback(this);
    OnMaterialsChanged();
}

// --- Every frame

void MeshRenderer::NotifyNode() {
    isWatched_ = false;
    if (SpaceNode *node = SpaceNode::Of(owner_.GetSpaceNode())) node->InvalidateDraw();
}

void MeshRenderer::UpdateTraits() {
    for (MeshSegment *segment : segments_.View())
        if (segment->ChooseSkinning()) Invalidate(kBatches);
    traitsEpoch_ = render::MaterialEpoch::Get();
    isTransparent_ = std::ranges::any_of(GetRenderRecords(), &RenderOrder::IsTransparent);
    isInstancing_ = std::ranges::all_of(GetRenderRecords(), [](const RenderOrder *record) {
        return record->isVisible && HasInstancingShader(record->material.get());
    });
    const auto any = [&](bool (render::IMaterial::*asks)() const) {
        return std::ranges::any_of(GetRenderRecords(), [&](const RenderOrder *record) {
            return record->material && (*record->material.*asks)();
        });
    };
    bakedLightNeeds_ = {any(&render::IMaterial::IsSHEnabled), any(&render::IMaterial::IsDynamicGIEnabled),
                        any(&render::IMaterial::IsCubeLightEnabled)};
}

void MeshRenderer::Update(const Placement &placement) {
    freshEpoch_ = render::MaterialEpoch::Get();
    const uint8_t stale = std::exchange(stale_, 0);
    if (stale & kBatches) BuildBatches();
    if (stale & (kBatches | kStates) || statesEpoch_ != freshEpoch_) UpdateStates(placement);
    if (stale & kVertices) std::ranges::for_each(segments_.View(), &MeshSegment::UploadVertices);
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
    for (MeshSegment *segment : segments_.View()) {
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
    if (batches_.size() < GetRenderRecords().size())
        common::LogPrint(common::LogLevel::FrameTrace, "[%s] SubMesh (%d) Batch (%d)",
                         segments_.View().front()->GetMeshData().GetName().c_str(), int(GetRenderRecords().size()),
                         int(batches_.size()));
}

void MeshRenderer::AddBatch(std::vector<MeshBatch> &spare, const RenderOrder &first,
                            std::span<const uint32_t> subMeshes) {
    // Reuse the old render context. The current frame may already contain it, and must still show it.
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

        item.SetOwner(&owner_);
        item.SetEffectTechnique(g_interfaces.renderer->CreateDeferredTechnique(*record.material).get());
        item.SetSortLayer(record.GetSortLayer());
        item.SetCullMode(record.isMirrored != placement.isMirrored ? fx::CullFront : fx::CullBack);
        item.SetBackLitLikeFront(GetRange(record).hasForeignNormals);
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
    InvalidateDraw();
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
