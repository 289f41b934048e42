#pragma once

#include "engine/render/geometry/IInstanceInfo.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/vegetation/VegetationPlan.h"

namespace kivo::render {
class ILightUsage;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world {

class Model;
class VegHitter;
class VegetationMgr;

struct PlantHit {
    double time = -10000000; // in seconds of the renderer's clock
    math3d::Vector3 direction;
};

// One model that is drawn in up to 200 places at once.
struct VegetationBatch {
    PlantGroup plants;
    bool hasNewHits = true;     // not passed to its materials yet
    float windPeriod = 0;       // duration of one sway, in seconds
    double clockStart = 0;      // start of the clock of its materials, in seconds of the renderer's clock
    std::vector<PlantHit> hits; // one for each plant
    common::Held<render::IInstanceInfo> instances;
    common::Held<Model> model;
};

// The plants of one scene file. They are not space objects, and move only with the whole scene. They are in the scene
// as long as the file's node is. Main thread only.
class VegetationSet final : public ISceneNodePart {
public:
    VegetationSet();
    ~VegetationSet() override;

    // If no model can be created for the group, logs an error and ignores it.
    void AddBatch(PlantGroup group);
    std::span<const VegetationBatch> GetBatches() const { return batches_; }
    // Applies the scene's macros to the models. They are not in the scene graph, so they do not get them otherwise.
    void TakeMacros(const Scene &scene);

    // --- Every frame. Hot path. `now` is in seconds

    void HitTest(const VegHitter &hitter, double now);
    // Draws the batches that are in the context's view.
    void Render(render::ISceneContext &context, render::ILightUsage *lights, double now);

    void OnAddToScene(Scene &scene, const math3d::Vector3 &) override;
    void OnRemoveFromScene(Scene &) override;
    void OnSceneMoved(const math3d::Vector3 &offset) override;

private:
    friend class VegetationMgr;

    std::vector<VegetationBatch> batches_;
    VegetationMgr *owner_ = nullptr;
};

} // namespace kivo::world
