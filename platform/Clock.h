#pragma once

#include <chrono>
#include <cstdint>

namespace platform {

// The low 32 bits of the milliseconds since the machine started: the same in all its processes. It wraps after 49.7
// days, so compare two by the sign of their difference.
inline uint32_t TickCount() {
    using namespace std::chrono;
    return uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

} // namespace platform
