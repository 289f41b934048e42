#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kivo::world {

class ISceneTrigger;
class Scene;
class SceneTrigger;

// The triggers of a scene: its own, and those of its scene nodes.
class SceneTriggers {
public:
    explicit SceneTriggers(Scene &scene);
    ~SceneTriggers();

    int GetCount() const { return int(triggers_.size()); }
    ISceneTrigger *Get(uint32_t index) const;
    ISceneTrigger *Create();
    // The trigger must exist until Remove.
    void Add(SceneTrigger &trigger) { triggers_.push_back(&trigger); }
    void Remove(ISceneTrigger *trigger);
    // Removes all triggers without undoing what they have done, because the scene ends.
    void Clear() { triggers_.clear(); }

    void Reset();
    void UpdatePosition(const math3d::Vector3 &position);
    void Step(double now);
    // Only moves the scene's own triggers. Those of nodes move with their nodes.
    void MoveWithScene(const math3d::Vector3 &offset);

private:
    Scene &scene_;
    std::vector<SceneTrigger *> triggers_;
    std::vector<std::unique_ptr<SceneTrigger>> own_;
};

} // namespace kivo::world
