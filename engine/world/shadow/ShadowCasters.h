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

    // The models with NodeFlag::kCastsShadow, and the terrain if it says so. Answers the box around them.
    AABB FindInView(Scene &scene, const ViewFrustum &view);
    // Only such models.
    void FindInBox(Scene &scene, const math3d::Vector3 &min, const math3d::Vector3 &max);
    // All models that the scene has queued for this view and that stand inside the sphere, whatever their flags.
    void FindQueued(Scene &scene, const ViewFrustum &view, const ShadowSphere &sphere);

    void Render(render::ISceneContext &map);

private:
    struct Caster {
        int32_t serial; // of the model, so that runs repeat
        int32_t instance;
        Model *model;
        auto operator<=>(const Caster &) const = default;
    };

    void TakeFlagged(const BSHierarchy &hierarchy, bool withTerrain);

    BSHierarchy::Hits hits_;
    std::vector<Caster> models_;
    std::vector<IVisibleObject *> chunks_;
    std::vector<int32_t> instances_; // of one model
};

} // namespace kivo::world
