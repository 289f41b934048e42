#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace kivo::sys {

// Releases one waiter a signal and resets itself. A signal that nobody waits for is kept; further ones change nothing.
class Event {
public:
    bool Set();
    bool Reset();
    bool Wait();
    // Always 0: whether the signal or the time-out came first is not told.
    int32_t WaitFor(uint32_t milliseconds);

private:
    std::mutex mutex_;
    std::condition_variable signal_;
    bool signalled_ = false;
};

} // namespace kivo::sys
