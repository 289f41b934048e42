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
    bool hasNewHits = true;     // that its materials have not got
    float windPeriod = 0;       // of one sway, in seconds
    double clockStart = 0;      // from when on its materials count, in seconds of the renderer's clock
    std::vector<PlantHit> hits; // one for each plant
    common::Held<render::IInstanceInfo> instances;
    common::Held<Model> model;
};

// The plants of one scene file. They are no space objects, and move only with the whole scene; they count in it while
// the file's node is there. Main thread only.
class VegetationSet final : public ISceneNodePart {
public:
    VegetationSet();
    ~VegetationSet() override;

    // A group of which no model can be made is left out, with an error line.
    void AddBatch(PlantGroup group);
    std::span<const VegetationBatch> GetBatches() const { return batches_; }
    // Its models are in no scene's graph.
    void TakeMacros(const Scene &scene);

    // --- A frame. Hot. `now` is in seconds

    void HitTest(const VegHitter &hitter, double now);
    // The batches in the context's view.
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
