#pragma once

#include "engine/common/memory/Held.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/lighting/ObjectLights.h"
#include "engine/world/scene/BSHierarchy.h"
#include "engine/world/scene/CloneRenderer.h"
#include "engine/world/scene/SceneEnvironment.h"
#include "engine/world/sfx/draw/SameSfxList.h"
#include "engine/world/sfx/particles/EmitterSteps.h"

#include <optional>

namespace kivo::render {
class IRenderCommand;
}

namespace kivo::world {

class CameraFrame;
class DrawCache;
class ICamera;
class IDecalObject;
class ILight;
struct SceneTarget;

// What a scene's camera sees in one frame, and the scene context that passes it to the renderer. Scene::Render calls
// the functions in the order in which they are declared here. The lists are valid until it returns. If an object leaves
// the scene before that, its entry becomes null. Hot path: normally, a frame allocates no memory.
class SceneView {
public:
    // The baked light must outlive the view.
    SceneView(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds);
    ~SceneView();

    render::ISceneContext &GetContext() const { return *context_; }
    const ObjectLights &GetObjectLights() const { return objectLights_; }

    // Sorts everything in view into the lists. Models that are affected by fog are left out beyond `fogDepth`.
    void UpdateCulling(BSHierarchy &hierarchy, const ICamera &camera, std::optional<float> fogDepth);
    void TurnBillboards(const CameraFrame &frame);
    // Valid until an object leaves the scene.
    std::span<IDecalObject *const> GetDecals() const { return decals_; }
    void SortTransparent(const CameraFrame &frame, bool isOrtho);
    void PrepareObjects();
    void UpdateObjectLights(const CameraFrame &frame);
    void BeginScene(const SceneTarget &target, const ICamera &camera, const SceneEnvironment &environment);
    void RenderOpaque();
    void RenderClones() { cloneRenderer_.RenderClones(clones_, *drawCache_, *context_, objectLights_); }
    void RenderModelExtras();
    // Starts with the farthest object. The batches of effects come last.
    void RenderTransparent();
    // Draws models and effects again, for the reflections and refractions of water in view.
    void RenderWater();
    // Draws the models for volumetric fog.
    void RenderCollected();

    // Also necessary between two calls of Scene::Render. The context is read when the frame is drawn, and must not
    // refer to deleted cameras and lights.
    void Remove(ISpaceObject &object, bool isRendering);

private:
    // The light sets of the scene context.
    enum LightSet { kRealtime, kStatic, kDeferredUnlit, kDeferredLit, kLightSetCount };

    struct Visible {
        IVisibleObject *object;
        SphereHandle sphere;
        bool isModel = false;
        bool isSettled = false; // only needs the opaque pass
    };
    // Equal distances are sorted by index, so that the result is always the same.
    struct Ranked {
        float distance;
        uint32_t index;
        auto operator<=>(const Ranked &) const = default;
    };

    void AddLight(ILight &light);
    void AddModel(IModel &model, int32_t instance, SphereHandle sphere);
    void AddUnknownModel(IModel &model, SphereHandle sphere);
    void DropFoggedModels(const math3d::Matrix &cameraWorld, float depth);
    void StepEmitters();
    void RenderInto(render::ISceneContext &side);
    template <class Visit>
    void ForEachUnsettled(Visit visit);

    BSHierarchy::Hits hits_;
    DrawCache *drawCache_ = nullptr; // belongs to the hierarchy
    std::vector<Visible> visible_;
    std::vector<uint32_t> unsettled_; // indices of visible objects
    std::vector<Ranked> transparent_; // indices of visible objects, the farthest first
    std::vector<Clone> clones_;
    std::vector<IModel *> collected_;
    std::vector<IDecalObject *> decals_; // among the visible ones
    std::vector<ILight *> lights_[kLightSetCount];
    CloneRenderer cloneRenderer_;
    EmitterSteps emitterSteps_;
    SameSfxList mergedEffects_;

    SceneEnvironment environment_; // keeps the textures of shownEnvironment_ alive
    render::SceneEnvironment shownEnvironment_;
    ObjectLights objectLights_;
    common::Held<render::IRenderCommand> commands_;
    std::unique_ptr<render::ISceneContext> context_;
};

} // namespace kivo::world
