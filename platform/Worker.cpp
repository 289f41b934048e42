#include "platform/Worker.h"

#include <condition_variable>
#include <memory>
#include <mutex>
#include <utility>

namespace platform {

static ThreadHandle StartWork(std::function<void()> work) {
    auto moved = std::make_unique<std::function<void()>>(std::move(work));
    const auto run = [](void *argument) {
        const std::unique_ptr<std::function<void()>> own(static_cast<std::function<void()> *>(argument));
        (*own)();
        return int32_t(0);
    };
    const ThreadHandle thread = StartThread(run, moved.get());
    if (thread) moved.release(); // now owned by the new thread
    return thread;
}

bool Worker::Start(Work work) {
    stop_ = {};
    thread_ = StartWork([work = std::move(work), stop = stop_.get_token()] { work(stop); });
    return thread_ != 0;
}

bool Worker::Join() { return JoinThread(thread_) && std::exchange(thread_, 0); }

bool SleepFor(std::chrono::nanoseconds time, const std::stop_token &stop) {
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, time, [] { return false; });
    return !stop.stop_requested();
}

bool StartDetached(std::function<void()> work) { return DetachThread(StartWork(std::move(work))); }

} // namespace platform
