#pragma once

#include "engine/math3d/ViewFrustum.h"
#include "engine/world/scene/IScene.h"

#include <optional>
#include <unordered_map>

namespace kivo::world {

class ObjectGroup;

// Fades the models that stand between the camera and a point, mostly the player, and brings them back.
class ModelFader {
public:
    void Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options);
    // `groups` may have gaps; `now` is in milliseconds.
    void Step(std::span<ObjectGroup *const> groups, double now);
    // Gives a faded model its own look back: nobody else knows it.
    void Restore(IModel &model);

private:
    // How a model looked before it began to fade.
    struct Look {
        int blendMode;
        int alpha;
    };

    // The whole steps of alpha since the last time.
    int Advance(double now);
    bool IsInTheWay(const AABB &box) const;
    void FadeOut(IModel &model, int step);
    void FadeIn(IModel &model, int step);
    void FadeOut(ObjectGroup &group, int step);
    void FadeIn(ObjectGroup &group, int step);

    ViewFrustum frustum_;
    HideOptions options_;
    std::optional<double> lastTime_;
    double fraction_ = 0; // of a step, carried over
    std::unordered_map<IModel *, Look> faded_;
};

} // namespace kivo::world
