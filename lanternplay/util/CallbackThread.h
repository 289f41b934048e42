#pragma once

#include <memory>
#include <thread>

namespace kivo::lanternplay {

// Runs `work->Run(stop)` for a library whose user may close it from inside a callback. Its end tells the thread to
// stop, and waits unless it comes on that very thread; which then holds the work until it is done.
class CallbackThread {
public:
    CallbackThread() = default;
    template <class Work>
    explicit CallbackThread(std::shared_ptr<Work> work) : thread_([work](std::stop_token stop) { work->Run(stop); }) {}
    CallbackThread &operator=(CallbackThread &&) = default;
    ~CallbackThread() {
        thread_.request_stop();
        if (thread_.get_id() == std::this_thread::get_id()) thread_.detach();
    }

private:
    std::jthread thread_;
};

} // namespace kivo::lanternplay
