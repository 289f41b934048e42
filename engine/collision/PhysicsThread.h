#pragma once

#include "engine/framework/Event.h"
#include "engine/framework/Thread.h"

#include <functional>
#include <utility>

namespace kivo::collision {

// A thread that runs the function `work` whenever the main thread calls Request. From then until Wait returns, the data
// that `work` uses belongs to this thread. The two events are the only synchronization.
class PhysicsThread {
public:
    explicit PhysicsThread(std::function<void()> work) : work_(std::move(work)) {}
    ~PhysicsThread() { Stop(); }

    bool Start();
    // Waits for a running step, then ends the thread.
    void Stop();
    bool IsRunning() const { return thread_.GetId() != 0; }

    void Request();
    bool IsPending() const { return isPending_; }
    // Hot path. Costs one comparison if no step is pending.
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
