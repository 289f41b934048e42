#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace kivo::sys {

// An auto-reset event: each signal wakes up one waiting thread. If no thread is waiting, the signal is kept. More
// signals have no effect.
class Event {
public:
    bool Set();
    bool Reset();
    bool Wait();
    // Always returns 0, after a signal and after a timeout.
    int32_t WaitFor(uint32_t milliseconds);

private:
    std::mutex mutex_;
    std::condition_variable signal_;
    bool signalled_ = false;
};

} // namespace kivo::sys
