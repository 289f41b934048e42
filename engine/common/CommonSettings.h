#pragma once

#include <cstdint>

namespace kivo::common {

class CriticalSection;

// How long other threads may wait for the game thread; published by the game as "COMMON_SETTING".
struct CommonSettings {
    uint32_t gameThreadId = 0; // 0 until the game watches its thread
    uint32_t blockingThresholdMs = 10;
    // Called by the thread that waited, which holds the lock. Null: nothing is watched.
    void (*onBlocked)(CriticalSection &lock, double waitedMs) = nullptr;
};

} // namespace kivo::common
