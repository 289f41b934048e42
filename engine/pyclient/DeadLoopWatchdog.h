#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <chrono>
#include <functional>

namespace kivo::pyclient {

// Detects a script call that does not return. A thread checks the current call ten times within the allowed time, and
// ends after its first report. Without Start, the only cost is to count the calls.
class DeadLoopWatchdog {
public:
    // `report` runs on the watchdog's thread while the call hangs.
    void Start(std::chrono::milliseconds bound, std::function<void()> report);
    // Waits for the thread to end. Returns immediately if there is none.
    void Stop() { worker_ = {}; }

    // Call before and after each call from the engine into scripts, on one thread at a time. Hot path.
    void BeginCall() { Mark(); }
    void EndCall() { Mark(); }

private:
    void Mark() { marks_.store(marks_.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed); }
    bool IsStuck(std::chrono::milliseconds bound, const std::stop_token &stop) const;

    std::atomic<uint32_t> marks_{0}; // odd while a call runs, and never the same for two calls
    platform::Worker worker_;
};

} // namespace kivo::pyclient
