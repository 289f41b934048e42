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
    const math3d::Vector3 *scale = nullptr; // grows each model in its own space
    // Picks take both as true.
    bool pickableOnly = true;
    bool precise = true; // by triangles, else by the model's coarse shape
};

struct RayHit {
    static constexpr uint32_t kNoIndex = ~0u; // of a coarse test

    IModel *model = nullptr; // null: nothing was hit
    float distance = 1;      // a fraction of the ray's vector
    uint32_t submesh = kNoIndex;
    uint32_t triangle = kNoIndex;
};

// How the models of the groups "autohide" (each alone) and "autohide_..." (all as one) make way for the view.
struct HideOptions {
    float fovFactor = 0.1f;      // the share of the camera's field of view that is kept free
    float distanceFactor = 0.7f; // and of the way to the target
    int minAlpha = 100;          // 0 hides them
    float speed = 1;             // half a step of alpha a millisecond
    bool restore = true;         // they come back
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

    // The nearest hit.
    virtual RayHit PickModel(const math3d::Line3 &ray, const RayOptions &options) = 0;
    // Under a pixel of the window. `point` is written on a hit.
    virtual RayHit PickModelByCamera(const math3d::Vector2 &pixel, math3d::Vector3 &point,
                                     const RayOptions &options) = 0;
    // One hit for each model, in no order.
    virtual void HitModelsByRay(const math3d::Line3 &ray, IRayQuery &query, const RayOptions &options) = 0;
    // The shown objects whose spheres meet the box; with a group, its models whose boxes do, shown or not.
    virtual void AABBCast(const AABB &box, IObjectQuery &query, const char *group = nullptr) = 0;
    virtual void FrustumCast(const ViewFrustum &frustum, IObjectQuery &query) = 0;
    // As AABBCast, as many as there is room for. Answers how many it wrote.
    virtual int QueryBoxObjects(const math3d::Vector3 &min, const math3d::Vector3 &max,
                                std::span<ISpaceObject *> out) = 0;
    // Around the boxes that the root's children were given, but for "DefaultScene"; zeros when there are none.
    virtual bool GetBounding(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    virtual void GetSize(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    // From now on, fades what stands between the active camera, where it is now, and the target.
    virtual void HideModes(const math3d::Vector3 &target, const HideOptions &options) = 0;

protected:
    ~ISceneQueries() = default;
};

} // namespace kivo::world
