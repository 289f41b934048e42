#pragma once

#include "engine/loading/IEventRecorder.h"

namespace kivo::game {

// What tasks and records ask of the game that they belong to.
class ITaskHost {
public:
    // All events that belong to the object.
    virtual void RemoveEvents(const void *object) = 0;
    virtual RecordMode GetRecordMode() const = 0;

protected:
    ~ITaskHost() = default;
};

} // namespace kivo::game
