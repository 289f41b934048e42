#pragma once

#include <cstdint>
#include <string>

namespace kivo::lanternplay {

// Whom a player program plays for. Any thread.
class IPlayerHost {
public:
    // Rows from the top without gaps, of the bytes B, G, R, A. Dropped while the host is busy with the one before.
    virtual void SendFrame(int32_t width, int32_t height, const void *pixels) = 0;
    virtual void SendEvent(const std::string &json) = 0;
    virtual void SendError() = 0;

protected:
    ~IPlayerHost() = default;
};

} // namespace kivo::lanternplay
