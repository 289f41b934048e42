#pragma once

#include "platform/Message.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

namespace kivo::lanternplay {

// Base class of the arguments of callbacks.
class IAsync_CallbackParam {
public:
    virtual ~IAsync_CallbackParam() = default;
};

using CallbackId = int32_t;
// The argument is only valid during the call. It is null if a timer or a deadline has caused the call.
using PlayerCallbackFn = std::function<void(CallbackId id, IAsync_CallbackParam *argument)>;

// Functions that run on the main thread of a player process: when another thread posts their id, or at a certain time.
// Each function belongs to an owner, and is removed together with it. Thread-safe, and can also be used in callbacks,
// because no lock is held while they run.
class CallbackTable {
public:
    using Owner = const void *;
    using Duration = std::chrono::milliseconds;
    using Clock = std::function<Duration()>;
    static constexpr Duration kTick{100}; // resolution of timeouts and deadlines

    explicit CallbackTable(Clock clock = {}); // default: the steady clock
    ~CallbackTable();

    CallbackId NewCallbackId() { return ++lastId_; }
    // If the owner is already registered, removes its callbacks.
    void RegisterOwner(Owner owner);
    void UnregisterOwner(Owner owner);

    // Replaces the callback that has this id. Does nothing if the function is empty, or if the owner is not registered.
    void AddCallback(CallbackId id, Owner owner, bool isOneShot, PlayerCallbackFn function);
    void AddOneShotCallback(CallbackId id, Owner owner, PlayerCallbackFn function);
    void RemoveCallback(CallbackId id);

    void SetTimeout(Duration delay, Owner owner, PlayerCallbackFn function);
    CallbackId SetInterval(Duration interval, Owner owner, PlayerCallbackFn function);
    // Posts the id after this time, if it still has a callback.
    void SetDeadline(CallbackId id, Duration time);
    void PostCallback(CallbackId id, std::unique_ptr<IAsync_CallbackParam> argument = nullptr);
    // Adds a one-shot callback and posts it.
    void Post(Owner owner, std::function<void()> work);

    // Main thread only. If a timer is late, it only fires once. Returns the time until the next timer.
    Duration RunTimers();
    void DispatchCallback(CallbackId id, std::unique_ptr<IAsync_CallbackParam> argument = nullptr);

private:
    struct Callback {
        Owner owner;
        bool isOneShot;
        PlayerCallbackFn function;
    };
    struct Timer {
        Duration interval, due;
        bool Fire(Duration now);
    };
    std::vector<CallbackId> CountDown();

    const Clock clock_;
    const platform::WindowHandle window_;
    std::atomic<CallbackId> lastId_ = 1000;

    std::mutex mutex_;
    std::set<Owner> owners_;
    std::map<CallbackId, std::shared_ptr<const Callback>> callbacks_;
    std::map<CallbackId, Duration> timeouts_, deadlines_; // remaining times
    std::map<CallbackId, Timer> intervals_;
    Timer tick_;
};

} // namespace kivo::lanternplay
