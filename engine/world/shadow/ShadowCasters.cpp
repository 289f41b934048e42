#include "engine/world/shadow/ShadowCasters.h"

#include "engine/common/Hash.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/model/Model.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/shadow/ShadowFit.h"

#include <limits>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

namespace {

const AABB &GetWorldBox(const ISpaceNode &node) { return node.GetBounding(BoundsSpace::World); }

AABB GetBox(const Model &model, int32_t instance) {
    if (instance < 0) return GetWorldBox(*model.GetSpaceNode());
    AABB box = model.GetSpaceNode()->GetBounding(BoundsSpace::Local);
    box.Transform(model.GetInstanceMatrix(instance));
    return box;
}

Vector3 GetPosition(const Model &model, int32_t instance) {
    return instance < 0 ? model.GetSpaceNode()->GetWorldPosition() : model.GetInstanceMatrix(instance).GetRow(3);
}

// True if one draw shows the model in several places, or if another model's draw includes it.
bool SharesDraws(Model &model) { return model.GetInstanceCount() > 0 || model.IsInstanced(); }

bool IsChunk(const BSHierarchy::Entry &entry) {
    static const uint32_t kChunk = common::HashString(terrain::ITerrain::kChunkTypeName);
    return entry.typeId == kChunk;
}

// True for a sky or clouds that a game has as a model: it reaches beyond the map's near plane upwards and to all sides.
// If it cast a shadow, everything below it would be dark. The roof of a hall still casts one, however far away it is
// along the light.
bool IsSkyAbove(const AABB &box, const Vector3 &viewer, float radius) {
    const float reach = radius + kSphereDepths.lightDistanceOffset - kSphereDepths.nearClip;
    const Vector3 up = box.max - viewer, down = viewer - box.min;
    return std::min({up.x, up.y, up.z, down.x, down.z}) > reach;
}

void Add(PointBounds &bounds, const AABB &box) { bounds.Add(box.min), bounds.Add(box.max); }

AABB TurnedBox(AABB box, const Matrix &turn) {
    box.TransformRotation(turn);
    return box;
}

// Adds the part of `area` that a box can cover while it moves along `direction`, in light space. It is never wider than
// the box, whatever the distance.
void AddSweptBounds(PointBounds &bounds, const AABB &box, const Vector3 &direction, const AABB &area,
                    const Matrix &toLight) {
    float from = 0, to = std::numeric_limits<float>::max();
    for (float Vector3::*axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        const float toNear = area.min.*axis - box.max.*axis, toFar = area.max.*axis - box.min.*axis;
        const float speed = direction.*axis;
        if (speed == 0 && (toNear > 0 || toFar < 0)) return;
        if (speed == 0) continue;
        from = std::max(from, (speed > 0 ? toNear : toFar) / speed);
        to = std::min(to, (speed > 0 ? toFar : toNear) / speed);
    }
    if (!(from <= to)) return;
    const AABB seen = TurnedBox(box, toLight), seenArea = TurnedBox(area, toLight);
    bounds.Add(Max(seen.min + Vector3{0, 0, from}, seenArea.min));
    bounds.Add(Min(seen.max + Vector3{0, 0, to}, seenArea.max));
}

} // namespace

void ShadowCasters::Clear() {
    hits_.clear();
    models_.clear();
    chunks_.clear();
}

void ShadowCasters::AddFlagged(const BSHierarchy &hierarchy, bool withTerrain) {
    for (const SphereHandle hit : hits_) {
        const BSHierarchy::Entry &entry = hierarchy.GetEntry(hit);
        if (withTerrain && IsChunk(entry)) chunks_.push_back(entry.object->GetVisibleObject());
        if (Model *model = entry.typeId == TypeId::kModel ? Model::Of(entry.object) : nullptr;
            model && model->IsCastShadow())
            models_.push_back({model->GetSerial(), entry.instance, model});
    }
}

AABB ShadowCasters::FindOffScreenCasters(BSHierarchy &hierarchy, const ViewFrustum &view, const Vector3 &direction) {
    PointBounds receivers;
    for (const SphereHandle hit : hits_) {
        const BSHierarchy::Entry &entry = hierarchy.GetEntry(hit);
        if (IsChunk(entry))
            Add(receivers, GetWorldBox(*entry.object->GetSpaceNode()));
        else if (entry.typeId == TypeId::kModel && Model::Of(entry.object)->IsReceiveShadow())
            Add(receivers, GetBox(*Model::Of(entry.object), entry.instance));
    }
    hits_.clear();
    PointBounds area(view.corners);
    area.min = Max(area.min, receivers.min), area.max = Min(area.max, receivers.max);
    if (!area.IsEmpty()) hierarchy.TestSwept(view, area.ToBox(), direction, hits_);
    return area.ToBox();
}

AABB ShadowCasters::FindForView(Scene &scene, const ViewFrustum &view, const Matrix &light) {
    const Matrix toLight = Inverted(light);
    const Vector3 direction = light.GetRow(2);
    const bool withTerrain = scene.GetTerrain() && scene.GetTerrain()->GetFlagA();
    BSHierarchy &hierarchy = scene.GetHierarchy();
    size_t model = 0, chunk = 0;
    const auto take = [&](auto addBox) {
        AddFlagged(hierarchy, withTerrain);
        for (; model < models_.size(); ++model) addBox(GetBox(*models_[model].model, models_[model].instance));
        for (; chunk < chunks_.size(); ++chunk) addBox(GetWorldBox(*chunks_[chunk]->GetSpaceNode()));
    };
    PointBounds bounds;
    Clear();
    hierarchy.TestFrustum(view, hits_);
    take([&](const AABB &box) { Add(bounds, TurnedBox(box, toLight)); });
    const AABB area = FindOffScreenCasters(hierarchy, view, direction);
    take([&](const AABB &box) { AddSweptBounds(bounds, box, direction, area, toLight); });
    return bounds.ToBox();
}

void ShadowCasters::FindInBox(Scene &scene, const Vector3 &min, const Vector3 &max) {
    Clear();
    scene.GetHierarchy().TestBoxCorners(min, max, hits_);
    AddFlagged(scene.GetHierarchy(), false);
}

void ShadowCasters::FindInSpheres(Scene &scene, const ViewFrustum &view, const Vector3 &direction,
                                  const ShadowSphere &ahead, const ShadowSphere &around) {
    Clear();
    const auto isIn = [](const ShadowSphere &sphere, const Vector3 &position) {
        return (position - sphere.center).Length() < sphere.radius;
    };
    const auto add = [&](Model &model, int32_t instance) {
        if (!IsSkyAbove(GetBox(model, instance), around.center, ahead.radius))
            models_.push_back({model.GetSerial(), instance, &model});
    };
    const auto take = [&](Model &model, int32_t instance) {
        if (isIn(ahead, GetPosition(model, instance))) add(model, instance);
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
    BSHierarchy &hierarchy = scene.GetHierarchy();
    const auto forEachHit = [&](auto visit) {
        for (const SphereHandle hit : hits_) {
            const BSHierarchy::Entry &entry = hierarchy.GetEntry(hit);
            if (Model *model = Model::Of(entry.object)) visit(*model, entry.instance);
        }
    };
    hierarchy.TestFrustum(view, hits_);
    if (hasShared) // the queue does not tell which models a shared draw shows
        forEachHit([&](Model &model, int32_t instance) {
            if (SharesDraws(model)) take(model, instance);
        });
    FindOffScreenCasters(hierarchy, view, direction);
    forEachHit([&](Model &model, int32_t instance) {
        const Vector3 position = GetPosition(model, instance);
        if (isIn(ahead, position) || isIn(around, position)) add(model, instance);
    });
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
