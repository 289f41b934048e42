#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo {
class ViewFrustum;
}

namespace kivo::world {

class IModel;
class IObjectQuery;
class ISpaceObject;

// Which models a ray is tested against, and how.
struct RayOptions {
    const char *group = nullptr; // null: all of the scene
    bool includeInvisible = false;
    const math3d::Vector3 *scale = nullptr; // null, or enlarges each model in its local space
    // PickModel and PickModelByCamera always use true for these two.
    bool pickableOnly = true;
    bool precise = true; // tests triangles, otherwise the coarse shape of a model
};

struct RayHit {
    static constexpr uint32_t kNoIndex = ~0u; // for tests of the coarse shape

    IModel *model = nullptr; // null: nothing was hit
    float distance = 1;      // a fraction of the ray's vector
    uint32_t submesh = kNoIndex;
    uint32_t triangle = kNoIndex;
};

// How models fade out if they block the view. This applies to the groups "autohide" (each model by itself) and
// "autohide_..." (all models together).
struct HideOptions {
    float fovFactor = 0.1f;      // the share of the camera's field of view that is kept free
    float distanceFactor = 0.7f; // and of the way to the target
    int minAlpha = 100;          // 0 hides them
    float speed = 1;             // 1: half a step of alpha per millisecond
    bool restore = true;         // models fade in again when they do not block the view any more
};

// Searches in a scene.
class ISceneQueries {
public:
    class IRayQuery {
    public:
        virtual void OnHit(const RayHit &hit) = 0;

    protected:
        ~IRayQuery() = default;
    };

    // Returns the nearest hit.
    virtual RayHit PickModel(const math3d::Line3 &ray, const RayOptions &options) = 0;
    // Returns the nearest hit under a pixel of the window. `point` is only written if there is a hit.
    virtual RayHit PickModelByCamera(const math3d::Vector2 &pixel, math3d::Vector3 &point,
                                     const RayOptions &options) = 0;
    // Reports one hit for each model, in no particular order.
    virtual void HitModelsByRay(const math3d::Line3 &ray, IRayQuery &query, const RayOptions &options) = 0;
    // Finds visible objects whose spheres intersect the box. With `group`, finds models of that group whose boxes
    // intersect it, even if they are not visible.
    virtual void AABBCast(const AABB &box, IObjectQuery &query, const char *group = nullptr) = 0;
    virtual void FrustumCast(const ViewFrustum &frustum, IObjectQuery &query) = 0;
    // Like AABBCast, but returns as many objects as fit into `out`. Returns their number.
    virtual int QueryBoxObjects(const math3d::Vector3 &min, const math3d::Vector3 &max,
                                std::span<ISpaceObject *> out) = 0;
    // The bounds of all boxes that were set for children of the root, except "DefaultScene". Zeros if there are none.
    virtual bool GetBounding(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    virtual void GetSize(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    // From now on, fades models that are between the target and the active camera's current position.
    virtual void HideModes(const math3d::Vector3 &target, const HideOptions &options) = 0;

protected:
    ~ISceneQueries() = default;
};

} // namespace kivo::world
