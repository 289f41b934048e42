#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::world {

class ISceneTrigger;

// A scene's triggers: its own, and those of its scene nodes.
class ISceneTriggers {
public:
    virtual int GetTriggerCount() const = 0;
    virtual ISceneTrigger *GetTrigger(uint32_t index) const = 0; // null if out of range
    virtual ISceneTrigger *CreateTrigger() = 0;                  // owned by the scene
    // The trigger does not fire any more, and everything that it is doing is undone.
    virtual void RemoveTrigger(ISceneTrigger *trigger) = 0;
    virtual void ResetTriggers() = 0;
    // First runs the triggers that the position has left, and then those that it has entered.
    virtual void UpdateTriggerPosition(const math3d::Vector3 &position) = 0;

protected:
    ~ISceneTriggers() = default;
};

} // namespace kivo::world
