#include "engine/world/scene/ModelFader.h"

#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/ObjectGroup.h"
#include "engine/world/space/ISpaceNode.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

namespace kivo::world {

namespace {

bool IsSolid(std::optional<int> blendMode) { return blendMode == kOpaqueMode || blendMode == kAlphaTestMode; }

} // namespace

void ModelFader::Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options) {
    const ISpaceNode &node = *camera.GetSpaceNode();
    float zNear = 0, zFar = 0;
    camera.GetNearFar(zNear, zFar);
    zFar = zNear + options.distanceFactor * (target - node.GetWorldPosition()).Length();
    const float angle = camera.GetFov() * std::numbers::pi_v<float> / 180 * options.fovFactor;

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

bool ModelFader::IsInTheWay(const AABB &box) const {
    // A target on the camera leaves no room for anything, and a frustum that is not a number.
    return std::isfinite(frustum_.corners[7].x) && !frustum_.CullBox(box.GetCenter(), box.half, true);
}

int ModelFader::Advance(double now) {
    const double steps = fraction_ + (now - *lastTime_) * options_.speed * 0.5;
    lastTime_ = now;
    const double bounded = steps > 0 ? std::min<double>(steps, kFullAlpha) : 0;
    fraction_ = bounded - std::floor(bounded);
    return int(bounded);
}

void ModelFader::Step(std::span<ObjectGroup *const> groups, double now) {
    if (!lastTime_) {
        lastTime_ = now;
        return;
    }
    const int step = Advance(now);
    const auto fade = [&](auto &subject, const AABB &box) {
        if (IsInTheWay(box))
            FadeOut(subject, step);
        else if (options_.restore)
            FadeIn(subject, step);
    };
    for (ObjectGroup *group : groups) {
        const std::string_view name = group ? group->GetName() : "";
        if (name == "autohide")
            group->ForEachModel(
                [&](IModel &model) { fade(model, model.GetSpaceNode()->GetBounding(BoundsSpace::World)); });
        else if (name.starts_with("autohide_") && group->GetFirstModel())
            fade(*group, group->GetModelsBounds());
    }
}

void ModelFader::FadeOut(IModel &model, int step) {
    const std::optional<int> mode = model.GetBlendMode();
    if (!model.IsVisible() || !mode) return;
    faded_.try_emplace(&model, Look{*mode, model.GetAlpha().value_or(kFullAlpha)});
    if (IsSolid(mode)) {
        model.SetBlendMode(kBlendedMode);
        model.SetAlpha(kFullAlpha);
        model.SetInstancingEnable(false);
    }
    const std::optional<int> alpha = model.GetAlpha();
    if (!alpha) return;
    if (const int lower = std::max(*alpha - step, options_.minAlpha); lower > 0)
        model.SetAlpha(lower);
    else
        model.SetVisible(false);
}

void ModelFader::FadeIn(IModel &model, int step) {
    const auto faded = faded_.find(&model);
    if (!model.IsVisible()) {
        // One that somebody else has hidden would never get its alpha back.
        if (faded != faded_.end()) model.SetAlpha(0);
        model.SetVisible(true);
    }
    if (faded == faded_.end()) return;
    const Look look = faded->second;
    const int higher = model.GetAlpha().value_or(kFullAlpha) + step;
    if (higher < (IsSolid(look.blendMode) ? kFullAlpha : look.alpha)) return model.SetAlpha(higher);
    Restore(model);
}

void ModelFader::Restore(IModel &model) {
    const auto faded = faded_.extract(&model);
    if (!faded) return;
    const Look &look = faded.mapped();
    model.SetAlpha(look.alpha);
    if (!IsSolid(look.blendMode)) return;
    model.SetBlendMode(look.blendMode);
    model.SetInstancingEnable(true);
}

void ModelFader::FadeOut(ObjectGroup &group, int step) {
    const IModel &first = *group.GetFirstModel();
    if (!first.IsVisible()) return;
    if (IsSolid(first.GetBlendMode())) group.EndFade();
    const std::optional<int> alpha = first.GetAlpha();
    if (!alpha) return;
    if (const int lower = std::max(*alpha - step, options_.minAlpha); lower > 0)
        group.SetModelsAlpha(lower);
    else
        group.HideModels();
}

void ModelFader::FadeIn(ObjectGroup &group, int step) {
    const IModel &first = *group.GetFirstModel();
    if (!first.IsVisible()) group.BeginFadeIn();
    const std::optional<int> alpha = first.GetAlpha();
    if (first.GetBlendMode() == kOpaqueMode || !alpha) return;
    const int higher = std::min(*alpha + step, kFullAlpha);
    group.SetModelsAlpha(higher);
    if (higher == kFullAlpha) group.BeginFade();
}

} // namespace kivo::world
