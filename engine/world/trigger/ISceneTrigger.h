#pragma once

#include "engine/world/trigger/TriggerRecord.h"

namespace kivo::world {

// An invisible box whose events run when the scene's trigger position enters and leaves it. Main thread only.
class ISceneTrigger {
public:
    virtual uint32_t GetEventCount() const = 0;
    // Null if `index` is out of range, or if `kind` is not valid. A record is valid until its event is removed.
    virtual TriggerEventRecord *GetEvent(uint32_t index) = 0;
    virtual TriggerEventRecord *AddEvent(TriggerEventKind kind) = 0;
    // The last event takes the index of the removed one.
    virtual bool RemoveEvent(uint32_t index) = 0;
    virtual bool RemoveEventRecord(const TriggerEventRecord *record) = 0;

    // In world space.
    virtual const Transform &GetTransform() const = 0;
    virtual void SetTransform(const Transform &transform) = 0;

protected:
    ~ISceneTrigger() = default;
};

} // namespace kivo::world
