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
class DrawNotes;
class ICamera;
class IDecalObject;
class ILight;
struct SceneTarget;

// What a scene's camera sees in one frame, and the scene context that takes it to the renderer. Scene::Render calls
// the steps in the order in which they stand here. The lists are good until it returns; an object that leaves the
// scene before that becomes a null in them. Hot: a steady frame allocates nothing.
class SceneView {
public:
    // It borrows the baked light.
    SceneView(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds);
    ~SceneView();

    render::ISceneContext &GetContext() const { return *context_; }
    const ObjectLights &GetObjectLights() const { return objectLights_; }

    // Sorts what is in view into the lists. Beyond `fogDepth`, models that have fog are left out.
    void UpdateCulling(BSHierarchy &hierarchy, const ICamera &camera, std::optional<float> fogDepth);
    void TurnBillboards(const CameraFrame &frame);
    // Good until an object leaves the scene.
    std::span<IDecalObject *const> GetDecals() const { return decals_; }
    void SortTransparent(const CameraFrame &frame, bool isOrtho);
    void PrepareObjects();
    void UpdateObjectLights(const CameraFrame &frame);
    void BeginScene(const SceneTarget &target, const ICamera &camera, const SceneEnvironment &environment);
    void RenderOpaque();
    void RenderClones() { cloneRenderer_.RenderClones(clones_, *notes_, *context_, objectLights_); }
    void RenderModelExtras();
    // The farthest first, and then the batches of effects.
    void RenderTransparent();
    // Models and effects once more, for the water in view to mirror and to refract.
    void RenderWater();
    // The models that the volumetric fog draws.
    void RenderCollected();

    // The context is read when the frame is drawn, so it has to lose cameras and lights also between two Renders.
    void Forget(ISpaceObject &object, bool isRendering);

private:
    // The context's light sets.
    enum LightSet { kRealtime, kStatic, kDeferredUnlit, kDeferredLit, kLightSetCount };

    struct Visible {
        IVisibleObject *object;
        SphereHandle sphere;
        bool isModel = false;
        bool isSettled = false; // it only wants the opaque pass
    };
    // Ties go by the index, so that runs repeat.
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
    DrawNotes *notes_ = nullptr; // the hierarchy's
    std::vector<Visible> visible_;
    std::vector<uint32_t> unsettled_; // their indices
    std::vector<Ranked> transparent_; // indices of visible objects, the farthest first
    std::vector<Clone> clones_;
    std::vector<IModel *> collected_;
    std::vector<IDecalObject *> decals_; // among the visible ones
    std::vector<ILight *> lights_[kLightSetCount];
    CloneRenderer cloneRenderer_;
    EmitterSteps emitterSteps_;
    SameSfxList mergedEffects_;

    SceneEnvironment environment_; // keeps the textures that the shown one borrows
    render::SceneEnvironment shownEnvironment_;
    ObjectLights objectLights_;
    common::Held<render::IRenderCommand> commands_;
    std::unique_ptr<render::ISceneContext> context_;
};

} // namespace kivo::world
