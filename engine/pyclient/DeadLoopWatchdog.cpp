#include "engine/pyclient/DeadLoopWatchdog.h"

#include <utility>

namespace kivo::pyclient {

void DeadLoopWatchdog::Start(std::chrono::milliseconds bound, std::function<void()> report) {
    bound_ = bound;
    report_ = std::move(report);
    stopping_ = false;
    auto entry = [](void *watchdog) {
        static_cast<DeadLoopWatchdog *>(watchdog)->Watch();
        return 0;
    };
    thread_.Start(entry, this);
}

void DeadLoopWatchdog::Stop() {
    stopping_ = true;
    stop_.Set();
    thread_.Join();
}

void DeadLoopWatchdog::Watch() {
    constexpr int looks = 10;
    const auto step = static_cast<uint32_t>((bound_.count() + looks - 1) / looks);
    uint32_t call = 0;
    for (int seen = 0; seen <= looks; ++seen) {
        stop_.WaitFor(step);
        if (stopping_) return;
        const uint32_t now = marks_.load(std::memory_order_relaxed);
        const bool isRunning = now % 2 != 0;
        if (!isRunning || now != std::exchange(call, now)) seen = 0;
    }
    report_();
}

} // namespace kivo::pyclient
