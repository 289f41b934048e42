#pragma once

#include "engine/math3d/ViewFrustum.h"
#include "engine/world/scene/IScene.h"

#include <optional>

namespace kivo::world {

class ObjectGroup;

// Fades the models that stand between the camera and a point, mostly the player, and brings them back.
class ModelFader {
public:
    void Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options);
    // `groups` may have gaps; `now` is in milliseconds.
    void Step(std::span<ObjectGroup *const> groups, double now);

private:
    bool IsInTheWay(const AABB &box) const;

    ViewFrustum frustum_;
    HideOptions options_;
    std::optional<double> lastTime_;
};

} // namespace kivo::world
