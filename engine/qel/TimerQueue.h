#pragma once

#include "engine/framework/Clock.h"

#include <cstdint>
#include <functional>
#include <queue>
#include <unordered_map>

namespace kivo::qel {

// Timers that fire only when their owner asks. A callback may do anything to the queue. Main thread only.
class TimerQueue {
public:
    using Callback = std::function<void()>;

    // The scripts' own, until the process ends.
    static TimerQueue &Instance();
    explicit TimerQueue(double (*now)() = sys::GetTimeMs) : now_(now) {}

    // `seconds` is not negative. Ids begin at 1 and are never given twice.
    uint32_t AddTimer(float seconds, Callback callback, bool isPersistent);
    bool DeleteTimer(uint32_t id);
    // Fires what is due, the earliest first and each once at most: periods that were missed are left out.
    void UpdateTimers();
    void ClearTimers();
    size_t TimerCount() const { return timers_.size(); }

private:
    struct TimerRecord {
        Callback callback;
        uint32_t interval; // ms
        bool isPersistent;
    };
    // That of a deleted timer stays until it is due.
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
