#pragma once

#include "engine/world/objects/OrderedSet.h"
#include "engine/world/objects/SimpleMgr.h"

#include <span>

namespace kivo::render {
class ILightUsage;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world {

class ICamera;
class Scene;
class VegHitter;
class VegetationSet;

// The plants of one scene, and what pushes them. It borrows both, and manages no space objects.
class VegetationMgr final : public SimpleMgr {
public:
    explicit VegetationMgr(Scene &) : SimpleMgr("Vegetation", TypeId::kVegetation) {}

    // What has an owner stays there.
    void AddSet(VegetationSet &set);
    void RemoveSet(VegetationSet &set);
    std::span<VegetationSet *const> GetSets() const { return sets_; }
    void AddHitter(VegHitter &hitter);
    void RemoveHitter(VegHitter &hitter);
    void OnHitterMoved(VegHitter &hitter) { moved_.push_back(&hitter); }
    // With the whole scene, so that they push nothing.
    void MoveHitters(const math3d::Vector3 &offset);

    // --- A frame. Hot

    // The hitters that have moved push plants, if the camera sees them. While a switch is off they wait.
    void UpdateHits(const ICamera *camera);
    void Render(render::ISceneContext &context, render::ILightUsage *lights);

    bool isEnabled = false;
    bool isHitterEnabled = true;

private:
    ~VegetationMgr() override;

    std::vector<VegetationSet *> sets_;
    OrderedSet<VegHitter> hitters_;
    std::vector<VegHitter *> moved_;
};

} // namespace kivo::world
