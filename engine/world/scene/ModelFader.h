#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/scene/ISceneQueries.h"

#include <optional>
#include <vector>

namespace kivo::world {

class ICamera;
class IModel;
class ObjectGroup;
class SceneNode;

// Fades out models between the camera and a point, usually the player, and fades them in again afterwards.
class ModelFader {
public:
    void Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options);
    // `groups` may contain null. `now` is in milliseconds.
    void Step(std::span<ObjectGroup *const> groups, double now);

private:
    // The models of a group that come from one file. Each copy of a file that is loaded twice is a part of its own.
    struct Part {
        const SceneNode *layer; // null for all chunks, which count as one file
        AABB box;
        float opacity;
    };

    static const SceneNode *GetLayer(const IModel &model);
    bool BlocksView(const AABB &box) const;
    void CollectParts(ObjectGroup &group);

    ViewFrustum frustum_;
    HideOptions options_;
    std::optional<double> lastTime_;
    std::vector<Part> parts_; // of the group that is being faded
};

} // namespace kivo::world
