#pragma once

#include <chrono>
#include <cstdint>

namespace platform {

// Milliseconds since the machine started, the same in all processes. These are only the low 32 bits, which wrap around
// every 49.7 days, so compare two times by the sign of their difference.
inline uint32_t TickCount() {
    using namespace std::chrono;
    return uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

} // namespace platform
