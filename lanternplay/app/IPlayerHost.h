#pragma once

#include <cstdint>
#include <string>

namespace kivo::lanternplay {

// The connection to the host of a player program. Thread-safe.
class IPlayerHost {
public:
    // The top row comes first, without padding, and with the bytes B, G, R, A for each pixel. The frame is dropped if
    // the host is still processing the previous one.
    virtual void SendFrame(int32_t width, int32_t height, const void *pixels) = 0;
    virtual void SendEvent(const std::string &json) = 0;
    virtual void SendError() = 0;

protected:
    ~IPlayerHost() = default;
};

} // namespace kivo::lanternplay
