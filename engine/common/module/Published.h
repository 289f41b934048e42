#pragma once

#include <atomic>
#include <memory>
#include <mutex>

namespace kivo::common {

// An object that one thread replaces while others use it: whoever took the old one keeps it alive and unchanged.
// Asking costs next to nothing while there is none.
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
    } // the old object goes after the lock, for its destructor may take long

private:
    mutable std::mutex mutex_;
    std::atomic<bool> filled_ = false;
    std::shared_ptr<T> object_;
};

} // namespace kivo::common
