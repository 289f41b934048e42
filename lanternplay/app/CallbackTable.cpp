#include "lanternplay/app/CallbackTable.h"

#include "platform/MessageWindow.h"

namespace kivo::lanternplay {

namespace {

constexpr uint32_t kRunCallback = 2024; // wParam: the argument, which the message owns; lParam: the id

std::unique_ptr<IAsync_CallbackParam> TakeArgument(const platform::Message &message) {
    return std::unique_ptr<IAsync_CallbackParam>(reinterpret_cast<IAsync_CallbackParam *>(message.wParam));
}

CallbackTable::Duration ReadSteadyClock() {
    return duration_cast<CallbackTable::Duration>(std::chrono::steady_clock::now().time_since_epoch());
}

} // namespace

CallbackTable::CallbackTable(Clock clock)
    : clock_(clock ? std::move(clock) : ReadSteadyClock),
      window_(platform::CreateMessageWindow([this](const platform::Message &message) {
          if (message.id == kRunCallback) DispatchCallback(CallbackId(message.lParam), TakeArgument(message));
      })),
      tick_{kTick, clock_() + kTick} {}

CallbackTable::~CallbackTable() {
    for (const platform::Message &message : platform::DestroyMessageWindow(window_))
        if (message.id == kRunCallback) TakeArgument(message);
}

void CallbackTable::RegisterOwner(Owner owner) {
    UnregisterOwner(owner);
    std::lock_guard lock(mutex_);
    if (owner) owners_.insert(owner);
}

// Declare removed functions before the lock, so that they are destroyed after it is released.
void CallbackTable::UnregisterOwner(Owner owner) {
    std::vector<std::shared_ptr<const Callback>> removed;
    std::lock_guard lock(mutex_);
    owners_.erase(owner);
    std::erase_if(callbacks_, [&](const auto &entry) {
        return entry.second->owner == owner && removed.emplace_back(entry.second);
    });
}

void CallbackTable::AddCallback(CallbackId id, Owner owner, bool isOneShot, PlayerCallbackFn function) {
    auto callback = std::make_shared<const Callback>(Callback{owner, isOneShot, std::move(function)});
    std::lock_guard lock(mutex_);
    if (callback->function && owners_.contains(owner)) callbacks_[id].swap(callback);
}

void CallbackTable::AddOneShotCallback(CallbackId id, Owner owner, PlayerCallbackFn function) {
    AddCallback(id, owner, true, std::move(function));
}

void CallbackTable::RemoveCallback(CallbackId id) {
    decltype(callbacks_)::node_type removed;
    std::lock_guard lock(mutex_);
    removed = callbacks_.extract(id);
}

void CallbackTable::SetTimeout(Duration delay, Owner owner, PlayerCallbackFn function) {
    const CallbackId id = NewCallbackId();
    AddOneShotCallback(id, owner, std::move(function));
    std::lock_guard lock(mutex_);
    timeouts_[id] = delay;
}

CallbackId CallbackTable::SetInterval(Duration interval, Owner owner, PlayerCallbackFn function) {
    const CallbackId id = NewCallbackId();
    AddCallback(id, owner, false, std::move(function));
    const Timer timer{std::max(interval, Duration(1)), clock_() + interval};
    std::lock_guard lock(mutex_);
    intervals_[id] = timer;
    return id;
}

void CallbackTable::SetDeadline(CallbackId id, Duration time) {
    std::lock_guard lock(mutex_);
    if (id > 0) deadlines_[id] = time;
}

void CallbackTable::PostCallback(CallbackId id, std::unique_ptr<IAsync_CallbackParam> argument) {
    if (std::lock_guard lock(mutex_); !callbacks_.contains(id)) return;
    platform::PostMessage(window_, kRunCallback, reinterpret_cast<uintptr_t>(argument.release()), id);
}

void CallbackTable::Post(Owner owner, std::function<void()> work) {
    const CallbackId id = NewCallbackId();
    AddOneShotCallback(id, owner, [work = std::move(work)](CallbackId, IAsync_CallbackParam *) { work(); });
    PostCallback(id);
}

void CallbackTable::DispatchCallback(CallbackId id, std::unique_ptr<IAsync_CallbackParam> argument) {
    std::shared_ptr<const Callback> callback;
    {
        std::lock_guard lock(mutex_);
        const auto found = callbacks_.find(id);
        if (found == callbacks_.end()) return;
        callback = found->second;
        if (callback->isOneShot) callbacks_.erase(found);
    }
    callback->function(id, argument.get());
}

bool CallbackTable::Timer::Fire(Duration now) {
    if (now < due) return false;
    due += (1 + (now - due) / interval) * interval;
    return true;
}

std::vector<CallbackId> CallbackTable::CountDown() {
    std::vector<CallbackId> over;
    for (auto *table : {&timeouts_, &deadlines_}) {
        for (auto &[id, left] : *table)
            if ((left -= kTick) <= Duration::zero()) over.push_back(id);
        std::erase_if(*table, [](const auto &entry) { return entry.second <= Duration::zero(); });
    }
    return over;
}

CallbackTable::Duration CallbackTable::RunTimers() {
    const Duration now = clock_();
    std::vector<CallbackId> over, repeated;
    std::unique_lock lock(mutex_);
    if (tick_.Fire(now)) over = CountDown();
    Duration next = tick_.due;
    std::erase_if(intervals_, [this](const auto &entry) { return !callbacks_.contains(entry.first); });
    for (auto &[id, timer] : intervals_) {
        if (timer.Fire(now)) repeated.push_back(id);
        next = std::min(next, timer.due);
    }
    lock.unlock();
    for (const CallbackId id : over) PostCallback(id);
    for (const CallbackId id : repeated) DispatchCallback(id);
    return next - clock_();
}

} // namespace kivo::lanternplay
