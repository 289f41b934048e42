#pragma once

#include "engine/world/objects/OrderedSet.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::world {

class IScene;
class Scene;
class VegHitter;

// What pushes the plants of one scene. It borrows the hitters, and manages no space objects.
class VegetationMgr final : public SimpleMgr {
public:
    // Null only if somebody has unregistered it.
    static VegetationMgr *Of(IScene &scene);

    explicit VegetationMgr(Scene &) : SimpleMgr("Vegetation", TypeId::kVegetation) {}

    // One that has an owner stays there.
    void AddHitter(VegHitter &hitter);
    void RemoveHitter(VegHitter &hitter);
    void OnHitterMoved(VegHitter &hitter) { moved_.push_back(&hitter); }

private:
    ~VegetationMgr() override;

    OrderedSet<VegHitter> hitters_;
    std::vector<VegHitter *> moved_;
};

} // namespace kivo::world
