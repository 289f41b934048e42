#pragma once

#include "engine/world/trigger/TriggerRecord.h"

namespace kivo::world {

// An invisible box whose events run when the scene's trigger position enters and leaves it. Main thread only.
class ISceneTrigger {
public:
    virtual uint32_t GetEventCount() const = 0;
    // Null behind the last, and for a kind that there is not. A record is good until its event is removed.
    virtual TriggerEventRecord *GetEvent(uint32_t index) = 0;
    virtual TriggerEventRecord *AddEvent(TriggerEventKind kind) = 0;
    // The last one takes its place.
    virtual bool RemoveEvent(uint32_t index) = 0;
    virtual bool RemoveEventRecord(const TriggerEventRecord *record) = 0;

    // In the world.
    virtual const Transform &GetTransform() const = 0;
    virtual void SetTransform(const Transform &transform) = 0;

protected:
    ~ISceneTrigger() = default;
};

} // namespace kivo::world
