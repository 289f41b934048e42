#include "engine/qel/TimerQueue.h"

#include <algorithm>
#include <utility>

namespace kivo::qel {

TimerQueue &TimerQueue::Instance() {
    static TimerQueue &queue = *new TimerQueue;
    return queue;
}

uint32_t TimerQueue::AddTimer(float seconds, Callback callback, bool isPersistent) {
    const auto interval = uint32_t(std::min<double>(seconds * 1000.0f, UINT32_MAX));
    timers_.emplace(nextId_, TimerRecord{std::move(callback), interval, isPersistent});
    heap_.push({now_() + interval, nextId_});
    return nextId_++;
}

// Removes the timer from the table before destroying its callback, because that may call the queue again.
bool TimerQueue::DeleteTimer(uint32_t id) { return !timers_.extract(id).empty(); }

void TimerQueue::ClearTimers() {
    heap_ = {};
    std::exchange(timers_, {});
}

void TimerQueue::UpdateTimers() {
    const double now = now_();
    while (!heap_.empty() && now > heap_.top().due) {
        const auto [due, id] = heap_.top();
        heap_.pop();
        const auto found = timers_.find(id);
        if (found == timers_.end()) continue;
        const TimerRecord timer = found->second;
        if (!timer.isPersistent) timers_.erase(found);
        timer.callback();
        if (timer.isPersistent) heap_.push({(now > due + timer.interval ? now : due) + timer.interval, id});
    }
}

} // namespace kivo::qel
