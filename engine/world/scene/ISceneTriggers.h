#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::world {

class ISceneTrigger;

// A scene's triggers: its own, and those of its scene nodes.
class ISceneTriggers {
public:
    virtual int GetTriggerCount() const = 0;
    virtual ISceneTrigger *GetTrigger(uint32_t index) const = 0; // null behind the last
    virtual ISceneTrigger *CreateTrigger() = 0;                  // its own until its end
    // It fires no more, and what it is doing is taken back.
    virtual void RemoveTrigger(ISceneTrigger *trigger) = 0;
    virtual void ResetTriggers() = 0;
    // Those that the position has left run first, then those that it has entered.
    virtual void UpdateTriggerPosition(const math3d::Vector3 &position) = 0;

protected:
    ~ISceneTriggers() = default;
};

} // namespace kivo::world
