#pragma once

#include "engine/framework/Event.h"
#include "engine/framework/Thread.h"

#include <functional>
#include <utility>

namespace kivo::collision {

// Runs one piece of work whenever the main thread asks. From Request to Wait, all that the work touches is the
// thread's; the two events are the only synchronisation.
class PhysicsThread {
public:
    explicit PhysicsThread(std::function<void()> work) : work_(std::move(work)) {}
    ~PhysicsThread() { Stop(); }

    bool Start();
    // A running step ends first.
    void Stop();
    bool IsRunning() const { return thread_.GetId() != 0; }

    void Request();
    bool IsPending() const { return isPending_; }
    // Hot: without a pending step it costs a comparison.
    void Wait() {
        if (std::exchange(isPending_, false)) done_.Wait();
    }

private:
    static int32_t PhysicsThreadProc(void *self);

    std::function<void()> work_;
    sys::Thread thread_;
    sys::Event requested_, done_;
    bool isPending_ = false;
    bool isStopping_ = false;
};

} // namespace kivo::collision
