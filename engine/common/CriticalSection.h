#pragma once

#include "engine/common/CallStack.h"
#include "engine/framework/Mutex.h"

#include <atomic>

namespace kivo::common {

// The recursive lock that the engine's managers share between the game thread and the loader thread. If the game has
// set a callback (CommonSettings), the game thread saves its call stack here whenever it takes the lock. If another
// thread then waits too long, it passes this stack to the callback.
class CriticalSection {
public:
    CriticalSection() = default;
    CriticalSection(const CriticalSection &) = delete;
    CriticalSection &operator=(const CriticalSection &) = delete;

    void Lock();
    void Unlock() { mutex_.Unlock(); }

    // The call stack of the game thread when it last took the lock. Only call this while holding the lock.
    const CallStack &GetGameThreadStack() const { return gameThreadStack_; }

private:
    CallStack gameThreadStack_;
    std::atomic<bool> gameThreadEntered_ = false;
    sys::Mutex mutex_;
};

class [[nodiscard]] ScopedLock {
public:
    explicit ScopedLock(CriticalSection &section) : section_(section) { section_.Lock(); }
    ~ScopedLock() { section_.Unlock(); }
    ScopedLock(const ScopedLock &) = delete;
    ScopedLock &operator=(const ScopedLock &) = delete;

private:
    CriticalSection &section_;
};

} // namespace kivo::common
