/*
 * Lowers the opacity of models that hide a target from the camera, a little in each call, and can
 * raise it again later. Aim stores the options and a frustum along the camera's view, and Step
 * tests bounding boxes against the frustum of the last Aim. The group's name decides what fades as
 * a unit: in "autohide" each model fades alone, but after the prefix "autohide_" the models of a
 * layer share one opacity.
 */
#include "engine/world/scene/ModelFader.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/ObjectGroup.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/space/ISpaceNode.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace kivo::world {

void ModelFader::Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options) {
    const ISpaceNode &node = *camera.GetSpaceNode();
    float zNear = 0, zFar = 0;
    camera.GetNearFar(zNear, zFar);
    // Replaces the camera's far plane. With a near plane at 1, a target 10 away and a factor of
    // 0.8, the frustum ends at 9.
    zFar = zNear + options.distanceFactor * (target - node.GetWorldPosition()).Length();
    const float angle = camera.GetFov() * math3d::kPi / 180 * options.fovFactor;

    math3d::Matrix projection;
    projection.m[1][1] = 1 / std::tan(angle / 2);
    projection.m[0][0] = projection.m[1][1] / camera.GetAspect();
    projection.m[2][2] = zFar / (zFar - zNear);
    projection.m[3][2] = -projection.m[2][2] * zNear;
    projection.m[2][3] = 1;
    frustum_.Build(node.GetWorldMatrix(), projection);

    options_ = options;
    options_.minAlpha = std::clamp(options.minAlpha, 0, kFullAlpha);
}

bool ModelFader::BlocksView(const AABB &box) const {
    // If the target is at the camera's position, the frustum is empty and contains NaN.
    return std::isfinite(frustum_.corners[7].x) && !frustum_.CullBox(box.GetCenter(), box.half, true);
}

const SceneNode *ModelFader::GetLayer(const IModel &model) {
    const SceneNode *layer = SceneNode::GetLayer(model);
    return layer && layer->IsChunk() ? nullptr : layer;
}

void ModelFader::CollectParts(ObjectGroup &group) {
    parts_.clear();
    group.ForEachModel([&](IModel &model) {
        const SceneNode *layer = GetLayer(model);
        const AABB &box = model.GetSpaceNode()->GetBounding(BoundsSpace::World);
        const auto known = std::ranges::find(parts_, layer, &Part::layer);
        // The first model of a layer sets the opacity of the whole part; later ones only enlarge
        // the box.
        if (known == parts_.end())
            parts_.push_back({layer, box, group.GetMemberOpacity(model)});
        else
            known->box = Joined(known->box, box);
    });
}

void ModelFader::Step(std::span<ObjectGroup *const> groups, double now) {
    const double passed = now - lastTime_.value_or(now);
    lastTime_ = now;
    // The first call has no earlier time and gives a step of 0, as does a clock that runs
    // backwards. After 16 ms at speed 2, the step is 16 / kFullAlpha.
    const auto step = float(std::clamp(passed * options_.speed * 0.5 / kFullAlpha, 0., 1.));
    const float least = float(options_.minAlpha) / kFullAlpha;
    const auto fade = [&](float opacity, const AABB &box) {
        if (BlocksView(box)) return std::max(opacity - step, least);
        return options_.restore ? std::min(opacity + step, 1.f) : opacity;
    };
    for (ObjectGroup *group : groups) {
        const std::string_view name = group ? group->GetName() : "";
        if (name == "autohide")
            group->ForEachModel([&](IModel &model) {
                const AABB &box = model.GetSpaceNode()->GetBounding(BoundsSpace::World);
                group->SetMemberOpacity(model, fade(group->GetMemberOpacity(model), box));
            });
        if (!name.starts_with("autohide_")) continue;
        CollectParts(*group);
        for (Part &part : parts_) part.opacity = fade(part.opacity, part.box);
        group->ForEachModel([&](IModel &model) {
            // The search succeeds because CollectParts has just made a part for the layer of each
            // model.
            group->SetMemberOpacity(model, std::ranges::find(parts_, GetLayer(model), &Part::layer)->opacity);
        });
    }
}

} // namespace kivo::world
