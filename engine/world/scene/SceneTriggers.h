#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::world {

class ISceneTrigger;
class Scene;
class SceneTrigger;

// A scene's triggers: its own, and those that its scene nodes lend it.
class SceneTriggers {
public:
    explicit SceneTriggers(Scene &scene);
    ~SceneTriggers();

    int GetCount() const { return int(triggers_.size()); }
    ISceneTrigger *Get(uint32_t index) const;
    ISceneTrigger *Create();
    // Borrows it until Remove.
    void Add(SceneTrigger &trigger) { triggers_.push_back(&trigger); }
    void Remove(ISceneTrigger *trigger);
    // None takes back what it has done, for the scene ends.
    void Forget() { triggers_.clear(); }

    void Reset();
    void UpdatePosition(const math3d::Vector3 &position);
    void Step(double now);
    // Only its own. Those of nodes move with them.
    void MoveWithScene(const math3d::Vector3 &offset);

private:
    Scene &scene_;
    std::vector<SceneTrigger *> triggers_;
    std::vector<std::unique_ptr<SceneTrigger>> own_;
};

} // namespace kivo::world
