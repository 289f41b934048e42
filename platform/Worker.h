#pragma once

#include "platform/Thread.h"

#include <chrono>
#include <functional>
#include <stop_token>

namespace platform {

// A piece of work on a thread of its own. Its end tells the work to stop, and waits: so the work never waits for a lock
// that its owner may hold then. Only when it ends on that very thread, as in a callback, the work is left to itself: it
// then owns all that it uses. One thread uses the object; any may ask for the stop.
class Worker {
public:
    using Work = std::function<void(std::stop_token)>;

    Worker() = default;
    explicit Worker(Work work) { Start(std::move(work)); }
    Worker(Worker &&other) noexcept { Swap(other); }
    // Ends the work that it had.
    Worker &operator=(Worker &&other) noexcept {
        Worker(std::move(other)).Swap(*this);
        return *this;
    }
    ~Worker() {
        RequestStop();
        if (!Join()) DetachThread(thread_);
    }

    // Only while there is none to wait for. False when the system has no thread left.
    bool Start(Work work);
    // Whether there is work to wait for. It may have ended.
    bool IsStarted() const { return thread_ != 0; }
    void RequestStop() { stop_.request_stop(); }
    bool Join(); // false without work, and on its own thread

private:
    void Swap(Worker &other) noexcept {
        std::swap(thread_, other.thread_);
        std::swap(stop_, other.stop_);
    }

    ThreadHandle thread_ = 0;
    std::stop_source stop_{std::nostopstate};
};

// For work: sleeps, and answers whether it may go on. False as soon as it is told to stop.
bool SleepFor(std::chrono::nanoseconds time, const std::stop_token &stop);

// For what cannot be told to stop, as the system's look-up of a name: nobody waits for it, so it owns all that it uses.
// False when the system has no thread left.
bool StartAlone(std::function<void()> work);

} // namespace platform
