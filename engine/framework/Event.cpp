#include "engine/framework/Event.h"

#include <chrono>

namespace kivo::sys {

bool Event::Set() {
    // Notify while holding the lock, because the waiting thread may destroy this object as soon as it wakes up.
    std::lock_guard lock(mutex_);
    signalled_ = true;
    signal_.notify_one();
    return true;
}

bool Event::Reset() {
    std::lock_guard lock(mutex_);
    signalled_ = false;
    return true;
}

bool Event::Wait() {
    std::unique_lock lock(mutex_);
    signal_.wait(lock, [this] { return signalled_; });
    signalled_ = false;
    return true;
}

int32_t Event::WaitFor(uint32_t milliseconds) {
    std::unique_lock lock(mutex_);
    signal_.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return signalled_; });
    signalled_ = false;
    return 0;
}

} // namespace kivo::sys
