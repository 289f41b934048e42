#pragma once

#include <atomic>
#include <memory>
#include <mutex>

namespace kivo::common {

// An object that one thread can replace while others use it. Users of the old object keep it alive and unchanged. Get
// is very cheap while there is no object.
template <class T>
class Published {
public:
    std::shared_ptr<T> Get() const {
        if (!filled_.load(std::memory_order_acquire)) return {};
        std::lock_guard lock(mutex_);
        return object_;
    }
    void Set(std::shared_ptr<T> object) {
        std::lock_guard lock(mutex_);
        filled_.store(object != nullptr, std::memory_order_release);
        object_.swap(object);
    } // the old object is destroyed after the lock is released, because that may take long

private:
    mutable std::mutex mutex_;
    std::atomic<bool> filled_ = false;
    std::shared_ptr<T> object_;
};

} // namespace kivo::common
