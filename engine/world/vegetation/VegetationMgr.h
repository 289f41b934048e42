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

// The plants of a scene, and the hitters that push them. Does not own them, and has no space objects.
class VegetationMgr final : public SimpleMgr {
public:
    explicit VegetationMgr(Scene &) : SimpleMgr("Vegetation", TypeId::kVegetation) {}

    // Ignores a set that already has an owner.
    void AddSet(VegetationSet &set);
    void RemoveSet(VegetationSet &set);
    std::span<VegetationSet *const> GetSets() const { return sets_; }
    void AddHitter(VegHitter &hitter);
    void RemoveHitter(VegHitter &hitter);
    void OnHitterMoved(VegHitter &hitter) { moved_.push_back(&hitter); }
    // Moves the hitters with the whole scene, without pushing plants.
    void MoveHitters(const math3d::Vector3 &offset);

    // --- Every frame. Hot path

    // Hitters that have moved push plants if the camera sees them. While one of the switches below is off, they wait.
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
