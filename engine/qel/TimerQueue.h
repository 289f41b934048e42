#pragma once

#include "engine/framework/Clock.h"

#include <cstdint>
#include <functional>
#include <queue>
#include <unordered_map>

namespace kivo::qel {

// Timers that only fire in UpdateTimers. Their callbacks may change the queue in any way. Main thread only.
class TimerQueue {
public:
    using Callback = std::function<void()>;

    // The queue for scripts. Exists until the process ends.
    static TimerQueue &Instance();
    explicit TimerQueue(double (*now)() = sys::GetTimeMs) : now_(now) {}

    // `seconds` must not be negative. Returns the timer's id, from 1 on. Ids are never used twice.
    uint32_t AddTimer(float seconds, Callback callback, bool isPersistent);
    bool DeleteTimer(uint32_t id);
    // Fires all timers that are due, the earliest first. Each fires only once, even if it has missed several periods.
    void UpdateTimers();
    void ClearTimers();
    size_t TimerCount() const { return timers_.size(); }

private:
    struct TimerRecord {
        Callback callback;
        uint32_t interval; // ms
        bool isPersistent;
    };
    // The entry of a deleted timer stays in the heap until it is due.
    struct TimerHeapEntry {
        double due; // ms
        uint32_t id;
        auto operator<=>(const TimerHeapEntry &) const = default;
    };

    double (*now_)();
    uint32_t nextId_ = 1;
    std::unordered_map<uint32_t, TimerRecord> timers_;
    std::priority_queue<TimerHeapEntry, std::vector<TimerHeapEntry>, std::greater<>> heap_;
};

} // namespace kivo::qel
