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

// The objects that cast a shadow from one light in one frame. Does not own them, so no script may run between a search
// and Render. Each instance of a model is a caster of its own. Hot path: reuses its arrays.
class ShadowCasters {
public:
    void Clear();
    bool IsEmpty() const { return models_.empty() && chunks_.empty(); }

    // --- Searches. Each replaces the results of the last one

    // Finds the models with NodeFlag::kCastsShadow, and the terrain if it casts shadows: those in view, and those whose
    // shadows fall into the view. Returns a box around the former, and around what the shadows of the latter can cover
    // in the view. The box is in light space, see MakeLightOrient.
    AABB FindForView(Scene &scene, const ViewFrustum &view, const math3d::Matrix &light);
    // Finds only models with NodeFlag::kCastsShadow.
    void FindInBox(Scene &scene, const math3d::Vector3 &min, const math3d::Vector3 &max);
    // Finds models whose position is in a sphere, whatever their flags. Models that the scene has queued for this view
    // have to be in `ahead`. Models outside of the view whose shadows fall into it can be in either sphere; `around`
    // has the viewer at its center. Skips skies.
    void FindInSpheres(Scene &scene, const ViewFrustum &view, const math3d::Vector3 &direction,
                       const ShadowSphere &ahead, const ShadowSphere &around);

    void Render(render::ISceneContext &map);

private:
    struct Caster {
        int32_t serial; // of the model; makes runs reproducible
        int32_t instance;
        Model *model;
        auto operator<=>(const Caster &) const = default;
    };

    void AddFlagged(const BSHierarchy &hierarchy, bool withTerrain);
    // Call after a search in the frustum. Replaces the hits with the objects outside of the frustum whose shadows fall
    // on what was found. Returns the box in which these shadows can fall.
    AABB FindOffScreenCasters(BSHierarchy &hierarchy, const ViewFrustum &view, const math3d::Vector3 &direction);

    BSHierarchy::Hits hits_;
    std::vector<Caster> models_;
    std::vector<IVisibleObject *> chunks_;
    std::vector<int32_t> instances_; // of one model
};

} // namespace kivo::world
