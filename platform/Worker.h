#pragma once

#include "platform/Thread.h"

#include <chrono>
#include <functional>
#include <stop_token>

namespace platform {

// Runs a function on a thread of its own. The destructor requests a stop and waits for the function, so the function
// must not wait for a lock that the owner may hold then. If the object is destroyed on its own thread, as in a
// callback, it does not wait: the function continues, and must own everything that it uses. Use the object on one
// thread only; any thread may call RequestStop.
class Worker {
public:
    using Work = std::function<void(std::stop_token)>;

    Worker() = default;
    explicit Worker(Work work) { Start(std::move(work)); }
    Worker(Worker &&other) noexcept { Swap(other); }
    // Stops the work that this object had.
    Worker &operator=(Worker &&other) noexcept {
        Worker(std::move(other)).Swap(*this);
        return *this;
    }
    ~Worker() {
        RequestStop();
        if (!Join()) DetachThread(thread_);
    }

    // Call only if IsStarted() is false. Returns false if the system cannot create another thread.
    bool Start(Work work);
    // True until Join, even if the work has ended.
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

// For use in the work. Sleeps, and returns false as soon as a stop is requested.
bool SleepFor(std::chrono::nanoseconds time, const std::stop_token &stop);

// Runs a function that cannot be stopped, such as the system's host name lookup, on a thread of its own. Nobody waits
// for it, so it must own everything that it uses. False if the system cannot create another thread.
bool StartDetached(std::function<void()> work);

} // namespace platform
