#pragma once

#include "engine/math3d/AABB.h"
#include "engine/world/scene/BSHierarchy.h"

namespace kivo::render {
class ISceneContext;
}

namespace kivo::world {

class IVisibleObject;
class Model;
class Scene;
struct ShadowSphere;

// What throws a shadow of one light in one frame. It borrows the objects from a search until Render, between which no
// script may run. Each instance of a model counts for itself. Hot: it keeps its arrays.
class ShadowCasters {
public:
    void Clear();
    bool IsEmpty() const { return models_.empty() && chunks_.empty(); }

    // --- Searches, each of which begins anew

    // The models with NodeFlag::kCastsShadow, and the terrain if it says so: those in view, and those whose shadows
    // fall into it. Answers the box around the first, and around what the others' shadows may cover there, as
    // the light sees them: see MakeLightOrient.
    AABB FindForView(Scene &scene, const ViewFrustum &view, const math3d::Matrix &light);
    // Only such models.
    void FindInBox(Scene &scene, const math3d::Vector3 &min, const math3d::Vector3 &max);
    // All models that stand inside a sphere, whatever their flags: of those that the scene has queued for this view,
    // inside `ahead`; of those outside whose shadows fall into it, inside either one, which is round the viewer. But
    // none that is a sky.
    void FindInSpheres(Scene &scene, const ViewFrustum &view, const math3d::Vector3 &direction,
                       const ShadowSphere &ahead, const ShadowSphere &around);

    void Render(render::ISceneContext &map);

private:
    struct Caster {
        int32_t serial; // of the model, so that runs repeat
        int32_t instance;
        Model *model;
        auto operator<=>(const Caster &) const = default;
    };

    void TakeFlagged(const BSHierarchy &hierarchy, bool withTerrain);
    // After a search in the frustum: goes on with those outside of it whose shadows fall on what it has found. Answers
    // the box in which that may be.
    AABB FindComing(BSHierarchy &hierarchy, const ViewFrustum &view, const math3d::Vector3 &direction);

    BSHierarchy::Hits hits_;
    std::vector<Caster> models_;
    std::vector<IVisibleObject *> chunks_;
    std::vector<int32_t> instances_; // of one model
};

} // namespace kivo::world
