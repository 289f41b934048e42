#include "engine/world/shadow/ShadowCasters.h"

#include "engine/common/Hash.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/Model.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/shadow/ShadowFit.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

AABB GetBox(const Model &model, int32_t instance) {
    if (instance < 0) return model.GetSpaceNode()->GetBounding(BoundsSpace::World);
    AABB box = model.GetSpaceNode()->GetBounding(BoundsSpace::Local);
    box.Transform(model.GetInstanceMatrix(instance));
    return box;
}

Vector3 GetPosition(const Model &model, int32_t instance) {
    return instance < 0 ? model.GetSpaceNode()->GetWorldPosition() : model.GetInstanceMatrix(instance).GetRow(3);
}

// Its draws stand for many places, or another model's for it.
bool SharesDraws(Model &model) { return model.GetInstanceCount() > 0 || model.IsInstanced(); }

} // namespace

void ShadowCasters::Clear() {
    hits_.clear();
    models_.clear();
    chunks_.clear();
}

void ShadowCasters::TakeFlagged(const BSHierarchy &hierarchy, bool withTerrain) {
    static const uint32_t kChunk = common::HashString(terrain::ITerrain::kChunkTypeName);
    for (const SphereHandle hit : hits_) {
        const auto [object, instance, typeId] = hierarchy.GetEntry(hit);
        if (typeId == kChunk && withTerrain) chunks_.push_back(object->GetVisibleObject());
        if (Model *model = typeId == TypeId::kModel ? Model::Of(object) : nullptr; model && model->IsCastShadow())
            models_.push_back({model->GetSerial(), instance, model});
    }
}

AABB ShadowCasters::FindInView(Scene &scene, const ViewFrustum &view) {
    Clear();
    scene.GetHierarchy().TestFrustum(view, hits_);
    TakeFlagged(scene.GetHierarchy(), scene.GetTerrain() && scene.GetTerrain()->GetFlagA());

    PointBounds bounds;
    const auto add = [&](const AABB &box) { bounds.Add(box.min), bounds.Add(box.max); };
    for (const Caster &caster : models_) add(GetBox(*caster.model, caster.instance));
    for (const IVisibleObject *chunk : chunks_) add(chunk->GetSpaceNode()->GetBounding(BoundsSpace::World));
    return bounds.ToBox();
}

void ShadowCasters::FindInBox(Scene &scene, const Vector3 &min, const Vector3 &max) {
    Clear();
    scene.GetHierarchy().TestBoxCorners(min, max, hits_);
    TakeFlagged(scene.GetHierarchy(), false);
}

void ShadowCasters::FindQueued(Scene &scene, const ViewFrustum &view, const ShadowSphere &sphere) {
    Clear();
    const auto take = [&](Model &model, int32_t instance) {
        if ((GetPosition(model, instance) - sphere.center).Length() < sphere.radius)
            models_.push_back({model.GetSerial(), instance, &model});
    };
    const render::ISceneContext &queue = *scene.GetSceneContext();
    bool hasShared = false;
    for (uint32_t i = 0; const render::IRenderContext *item = queue.GetItemContext(i); ++i) {
        Model *model = Model::Of(static_cast<ISpaceObject *>(item->GetOwner()));
        if (!model || !model->GetSpaceNode()) continue;
        if (SharesDraws(*model))
            hasShared = true;
        else
            take(*model, -1);
    }
    if (!hasShared) return;
    // The queue does not tell whom such a draw stands for.
    scene.GetHierarchy().TestFrustum(view, hits_);
    for (const SphereHandle hit : hits_) {
        const BSHierarchy::Entry &entry = scene.GetHierarchy().GetEntry(hit);
        if (Model *model = Model::Of(entry.object); model && SharesDraws(*model)) take(*model, entry.instance);
    }
}

void ShadowCasters::Render(render::ISceneContext &map) {
    // A model is queued once for each of its materials.
    std::ranges::sort(models_);
    models_.erase(std::unique(models_.begin(), models_.end()), models_.end());
    for (auto caster = models_.begin(); caster != models_.end();) {
        Model &model = *caster->model;
        instances_.clear();
        for (; caster != models_.end() && caster->model == &model; ++caster) instances_.push_back(caster->instance);
        model.RenderShadow(map, instances_);
    }
    for (IVisibleObject *chunk : chunks_) chunk->Render(map, RenderPass::Opaque);
    Clear();
}

} // namespace kivo::world
