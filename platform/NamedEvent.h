#pragma once

#include "platform/SystemName.h"

#include <string_view>

namespace platform {

// An event that one program of a user sets, and another one waits for. It stays set until one call of Wait has returned
// true, and is deleted with the object that created it. Safe in a crash handler.
class NamedEvent {
public:
    NamedEvent() = default;
    ~NamedEvent();
    NamedEvent(const NamedEvent &) = delete;
    NamedEvent &operator=(const NamedEvent &) = delete;

    // Call one of these, once per object. Create replaces an event of that name, which a crashed run may have left.
    bool Create(std::string_view name);
    bool Open(std::string_view name);

    void Set();
    bool Wait(int milliseconds); // returns whether it was set

private:
    SystemName name_;
    bool isOwner_ = false;
    int pipe_ = -1;
};

} // namespace platform
