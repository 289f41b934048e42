#pragma once

#include <memory>
#include <mutex>

namespace kivo::common {

// An object that one thread replaces while others use it: whoever took the old one keeps it alive and unchanged.
template <class T>
class Published {
public:
    std::shared_ptr<T> Get() const {
        std::lock_guard lock(mutex_);
        return object_;
    }
    void Set(std::shared_ptr<T> object) {
        std::lock_guard lock(mutex_);
        object_.swap(object);
    } // the old object goes after the lock, for its destructor may take long

private:
    mutable std::mutex mutex_;
    std::shared_ptr<T> object_;
};

} // namespace kivo::common
