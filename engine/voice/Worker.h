#pragma once

#include "engine/framework/Thread.h"

#include <functional>
#include <stop_token>

namespace kivo::voice {

// One piece of work on a thread of its own. Its end tells the work to stop, and waits: so the work never waits for the
// interpreter's lock, nor for anything else that the main thread may hold.
class Worker {
public:
    using Work = std::function<void(std::stop_token)>;

    ~Worker() {
        Abort();
        thread_.Join();
    }

    // Once. False when the system has no thread for it.
    bool Start(Work work) {
        work_ = std::move(work);
        return thread_.Start(Run, this);
    }
    void Abort() { stop_.request_stop(); }

private:
    static int32_t Run(void *argument) {
        Worker &self = *static_cast<Worker *>(argument);
        self.work_(self.stop_.get_token());
        return 0;
    }

    Work work_;
    std::stop_source stop_;
    sys::Thread thread_;
};

} // namespace kivo::voice
