#pragma once

#include <cstdint>

namespace kivo::common {

class CriticalSection;

// Limits how long other threads may wait for the game thread. The game publishes it as "COMMON_SETTING".
struct CommonSettings {
    uint32_t gameThreadId = 0; // 0 until the game sets it
    uint32_t blockingThresholdMs = 10;
    // Called on the thread that has waited, while it holds the lock. Null switches the check off.
    void (*onBlocked)(CriticalSection &lock, double waitedMs) = nullptr;
};

} // namespace kivo::common
