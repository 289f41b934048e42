#pragma once

#include <mutex>

namespace kivo::sys {

// A recursive mutex. It must be unlocked as often as it was locked. TryLock is recursive, too.
class Mutex {
public:
    bool Lock() {
        mutex_.lock();
        return true;
    }
    bool TryLock() { return mutex_.try_lock(); }
    bool Unlock() {
        mutex_.unlock();
        return true;
    }

private:
    std::recursive_mutex mutex_;
};

class [[nodiscard]] MutexLock {
public:
    explicit MutexLock(Mutex &mutex) : mutex_(mutex) { mutex_.Lock(); }
    ~MutexLock() { mutex_.Unlock(); }
    MutexLock(const MutexLock &) = delete;
    MutexLock &operator=(const MutexLock &) = delete;

private:
    Mutex &mutex_;
};

} // namespace kivo::sys
