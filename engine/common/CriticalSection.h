#pragma once

#include "engine/common/CallStack.h"
#include "engine/framework/Mutex.h"

#include <atomic>

namespace kivo::common {

// The lock that the engine's managers share between the game thread and the loader thread. Its holder may enter again.
// When the game has set a callback (CommonSettings), every entry of the game thread leaves its call stack here, and a
// thread that then waits too long hands that stack to the callback.
class CriticalSection {
public:
    CriticalSection() = default;
    CriticalSection(const CriticalSection &) = delete;
    CriticalSection &operator=(const CriticalSection &) = delete;

    void Lock();
    void Unlock() { mutex_.Unlock(); }

    // Where the game thread last entered. For the holder of the lock.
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
