#include "engine/pyclient/DeadLoopWatchdog.h"

#include <utility>

namespace kivo::pyclient {

void DeadLoopWatchdog::Start(std::chrono::milliseconds bound, std::function<void()> report) {
    worker_ = platform::Worker([=, this](std::stop_token stop) {
        if (IsStuck(bound, stop)) report();
    });
}

// Waits until a call takes longer than `bound`, and returns true. Returns false if the thread is stopped.
bool DeadLoopWatchdog::IsStuck(std::chrono::milliseconds bound, const std::stop_token &stop) const {
    constexpr int looks = 10;
    uint32_t call = 0;
    for (int seen = 0; seen <= looks; ++seen) {
        if (!platform::SleepFor(std::chrono::microseconds(bound) / looks, stop)) return false;
        const uint32_t now = marks_.load(std::memory_order_relaxed);
        const bool isRunning = now % 2 != 0;
        if (!isRunning || now != std::exchange(call, now)) seen = 0;
    }
    return true;
}

} // namespace kivo::pyclient
