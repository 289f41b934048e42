#include "engine/world/model/ModelTechniques.h"

#include "engine/math3d/AABB.h"
#include "engine/render/IRenderer.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/model/ModelExtras.h"

namespace kivo::world {

void ModelTechniques::Show(int32_t kind, bool on) {
    render::IExtTechnique *technique = common::g_interfaces.renderer->GetExtTechnique(kind, render::CapsCheck::Allow);
    if (!technique) return;
    if (const auto found = entries_.find(kind); found != entries_.end())
        found->second.isShown = on;
    else if (const render::IParamTable *defaults = technique->GetParamTable(); on)
        entries_.emplace(kind, Entry{technique, defaults ? defaults->Clone() : nullptr});
}

bool ModelTechniques::IsShown(int32_t kind) const {
    const auto found = entries_.find(kind);
    return found != entries_.end() && found->second.isShown;
}

bool ModelTechniques::IsAnyShown() const {
    return std::ranges::any_of(entries_, [](const auto &entry) { return entry.second.isShown; });
}

render::IParamTable *ModelTechniques::GetValues(int32_t kind) const {
    const auto found = entries_.find(kind);
    return found != entries_.end() ? found->second.values.get() : nullptr;
}

void ModelTechniques::Draw(render::ISceneContext &context, std::span<const MeshBatch> batches,
                           const math3d::Matrix &world, const AABB &bounds, bool withScene) const {
    context.SetTransform(world);
    for (const auto &[kind, entry] : entries_) {
        if (!entry.isShown) continue;
        context.SetExtTechnique(entry.technique);
        context.SetExtObject(entry.values.get());
        for (const MeshBatch &batch : batches) context.AddExtRenderContext(*batch.item, &bounds, withScene);
    }
    context.SetExtObject(nullptr);
    context.ClearExtTechnique();
}

// --- Methods of Model

void Model::ShowExtTechnique(int32_t kind, bool on) {
    ModelTechniques &techniques = GetExtras().techniques;
    const bool before = techniques.IsShown(kind);
    techniques.Show(kind, on);
    if (techniques.IsShown(kind) == before) return; // effects call this in every frame
    showsTechniques_ = techniques.IsAnyShown();
    hasXRay_ = techniques.IsShown(render::ext::XRay);
    UpdateLevels();
}

render::IParamTable *Model::SetExtTechniqueVar(int32_t kind) {
    return extras_ ? extras_->techniques.GetValues(kind) : nullptr;
}

void Model::RenderExtra(render::ISceneContext &context) {
    if (!showsTechniques_) return;
    if (!renderer_.IsFresh()) UpdateRenderer();
    const auto draw = [&](const math3d::Matrix &world, const AABB &bounds) {
        extras_->techniques.Draw(context, renderer_.GetBatches(), world, bounds, hasPostProcess_);
    };
    if (extras_->instances.empty()) {
        render::InstanceRecord record;
        Model::GetInstanceRecord(-1, record);
        return draw(record.world, GetBoundingBox(BoundsSpace::World));
    }
    for (const render::InstanceRecord &instance : extras_->instances) {
        AABB bounds = GetBoundingBox(BoundsSpace::Local);
        bounds.Transform(instance.world);
        draw(instance.world, bounds);
    }
}

} // namespace kivo::world
