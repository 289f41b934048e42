#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/scene/ISceneQueries.h"

#include <optional>

namespace kivo::world {

class ICamera;
class IModel;
class ObjectGroup;
class SceneNode;

// Fades the models that stand between the camera and a point, mostly the player, and brings them back.
class ModelFader {
public:
    void Aim(const ICamera &camera, const math3d::Vector3 &target, const HideOptions &options);
    // `groups` may have gaps; `now` is in milliseconds.
    void Step(std::span<ObjectGroup *const> groups, double now);

private:
    // What one file has in a group: a file may be loaded twice.
    struct Part {
        const SceneNode *layer; // null for all chunks, which are one land
        AABB box;
        float opacity;
    };

    static const SceneNode *GetLayer(const IModel &model);
    bool IsInTheWay(const AABB &box) const;
    void CollectParts(ObjectGroup &group);

    ViewFrustum frustum_;
    HideOptions options_;
    std::optional<double> lastTime_;
    std::vector<Part> parts_; // of the group that is being faded
};

} // namespace kivo::world
