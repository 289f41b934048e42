#include "engine/common/Semaphore.h"

#include <chrono>

namespace kivo::common {

Semaphore::Semaphore(const char *, int32_t initialCount) : count_(initialCount) {}

bool Semaphore::Signal() {
    // Notify while holding the lock, because the waiting thread may destroy this object as soon as it wakes up.
    std::lock_guard lock(mutex_);
    if (count_ >= kMaxCount) return false;
    ++count_;
    signal_.notify_one();
    return true;
}

bool Semaphore::Wait() {
    std::unique_lock lock(mutex_);
    signal_.wait(lock, [this] { return count_ > 0; });
    --count_;
    return true;
}

int32_t Semaphore::WaitFor(uint32_t milliseconds) {
    std::unique_lock lock(mutex_);
    if (!signal_.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return count_ > 0; })) return 1;
    --count_;
    return 0;
}

} // namespace kivo::common
