#pragma once

#include "platform/Thread.h"

#include <functional>
#include <stop_token>

namespace platform {

// A piece of work on a thread of its own, and who waits for it. Its end tells the work to stop, and waits: so the work
// never waits for a lock that its owner may hold then. One thread uses the object; any may ask for the stop.
class Worker {
public:
    using Work = std::function<void(std::stop_token)>;

    Worker() = default;
    // Where the system has no thread left, it is as if it had no work.
    explicit Worker(Work work);
    Worker(Worker &&other) noexcept { Swap(other); }
    // Ends the work that it had.
    Worker &operator=(Worker &&other) noexcept {
        Worker(std::move(other)).Swap(*this);
        return *this;
    }
    ~Worker() {
        RequestStop();
        Join();
    }

    // Whether there is work to wait for. It may have ended.
    explicit operator bool() const { return thread_ != 0; }
    void RequestStop() { stop_.request_stop(); }
    void Join();

private:
    void Swap(Worker &other) noexcept {
        std::swap(thread_, other.thread_);
        std::swap(stop_, other.stop_);
    }

    ThreadHandle thread_ = 0;
    std::stop_source stop_{std::nostopstate};
};

// For what cannot be told to stop, as the system's look-up of a name: nobody waits for it, so it owns all that it uses.
// False when the system has no thread left.
bool StartAlone(std::function<void()> work);

} // namespace platform
