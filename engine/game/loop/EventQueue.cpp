#include "engine/game/loop/EventQueue.h"

#include "engine/common/IEvent.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/profiling/PerfScope.h"

#include <algorithm>
#include <utility>

namespace kivo::game {

uint32_t EventQueue::NextId() {
    constexpr uint32_t never = ~0u;
    do ++lastId_;
    while (lastId_ == 0 || lastId_ == never || waiting_.contains(lastId_));
    return lastId_;
}

uint32_t EventQueue::Register(IEvent *event) {
    if (event->GetId() != 0) {
        common::LogError("Event has already been registered to Event Queue");
        return 0;
    }
    uint32_t id = NextId();
    event->SetId(id);
    waiting_[id] = event;
    return id;
}

common::IEvent *EventQueue::Get(uint32_t id) const {
    auto found = waiting_.find(id);
    return found == waiting_.end() ? nullptr : found->second;
}

void EventQueue::Remove(IEvent *event) {
    if (event->GetId() == 0) return;
    waiting_.erase(event->GetId());
    std::erase(ready_, event);
    std::erase(finished_, event);
    event->SetId(0);
    event->Cancel();
    if (event == firing_)
        firingRemoved_ = true;
    else
        event->Release();
}

void EventQueue::Remove(uint32_t id) {
    const auto last = std::ranges::find(finished_, id, &IEvent::GetId);
    if (IEvent *event = last == finished_.end() ? Get(id) : *last) Remove(event);
}

void EventQueue::RemoveAll() {
    std::vector<uint32_t> ids;
    for (const auto &[id, event] : waiting_) ids.push_back(id);
    for (uint32_t id : ids)
        if (IEvent *event = Get(id)) Remove(event);
}

void EventQueue::Process() {
    // Continues by id, because IsReady() may change the queue.
    for (auto next = waiting_.begin(); next != waiting_.end();) {
        auto [id, event] = *next;
        if (event->IsReady()) {
            ready_.push_back(event);
            if (event->IsOnce()) {
                waiting_.erase(id);
                finished_.push_back(event);
                event->OnRemoved();
            }
        }
        next = waiting_.upper_bound(id);
    }
    while (!ready_.empty()) {
        IEvent *event = ready_.front();
        ready_.pop_front();
        if (!event->IsCancelled()) Fire(event);
    }
    ReleaseFinished();
}

void EventQueue::Fire(IEvent *event) {
    utils::PerfScope<"ScriptUpdate"> scope(event->IsScriptCall());
    firing_ = event;
    event->Fire();
    firing_ = nullptr;
    if (std::exchange(firingRemoved_, false)) event->Release();
}

void EventQueue::ReleaseFinished() {
    while (!finished_.empty()) {
        IEvent *event = finished_.back();
        finished_.pop_back();
        event->SetId(0);
        event->Release();
    }
}

void EventQueue::Shutdown() {
    ready_.clear();
    ReleaseFinished();
    for (auto [id, event] : std::exchange(waiting_, {})) {
        if (!event->IsScriptCall())
            common::LogWarning("Event is not Removed while game ended, type:[%s],  info: [%s]", event->GetTypeName(),
                               "");
        event->SetId(0);
        event->Cancel();
        event->Release();
    }
}

} // namespace kivo::game
