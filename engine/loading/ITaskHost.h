#pragma once

#include "engine/loading/IEventRecorder.h"

namespace kivo::game {

// The functions of the game that tasks and records need.
class ITaskHost {
public:
    // Removes all events that belong to the object.
    virtual void RemoveEvents(const void *object) = 0;
    virtual RecordMode GetRecordMode() const = 0;

protected:
    ~ITaskHost() = default;
};

} // namespace kivo::game
