#pragma once

#include "platform/Worker.h"

#include <atomic>
#include <chrono>
#include <functional>

namespace kivo::pyclient {

// Notices a script call that does not return. A thread looks at the call in progress ten times within the time that one
// may take; it ends with its first report. Not started, it costs nothing but the two marks.
class DeadLoopWatchdog {
public:
    // `report` runs on the watchdog's thread while the call hangs.
    void Start(std::chrono::milliseconds bound, std::function<void()> report);
    // Returns once the thread has ended, at once when there is none.
    void Stop() { worker_ = {}; }

    // Hot: around each call from the engine into scripts. One thread at a time.
    void BeginCall() { Mark(); }
    void EndCall() { Mark(); }

private:
    void Mark() { marks_.store(marks_.load(std::memory_order_relaxed) + 1, std::memory_order_relaxed); }
    bool IsStuck(std::chrono::milliseconds bound, const std::stop_token &stop) const;

    std::atomic<uint32_t> marks_{0}; // odd while a call runs, and never the same for two calls
    platform::Worker worker_;
};

} // namespace kivo::pyclient
