#pragma once

#include "platform/SystemName.h"

#include <string_view>

namespace platform {

// A signal from one program of a user to another. It stays set until one wait has taken it, and is gone with the object
// that created it. Works in a crash handler.
class NamedEvent {
public:
    NamedEvent() = default;
    ~NamedEvent();
    NamedEvent(const NamedEvent &) = delete;
    NamedEvent &operator=(const NamedEvent &) = delete;

    // Each wants a fresh object. What a crashed run has left under the name is replaced.
    bool Create(std::string_view name);
    bool Open(std::string_view name);

    void Set();
    bool Wait(int milliseconds); // whether it was set

private:
    SystemName name_;
    bool isOurs_ = false;
    int pipe_ = -1;
};

} // namespace platform
