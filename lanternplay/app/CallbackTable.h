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

// What is handed to a callback.
class IAsync_CallbackParam {
public:
    virtual ~IAsync_CallbackParam() = default;
};

using CallbackId = int32_t;
// The argument lasts for the call; it is null from a timer or a deadline.
using PlayerCallbackFn = std::function<void(CallbackId id, IAsync_CallbackParam *argument)>;

// Functions that run on a program's main thread when another thread posts their id, or their time has come. Each
// belongs to an owner, and goes with it. Any thread may call, callbacks too: no lock is held while one runs.
class CallbackTable {
public:
    using Owner = const void *;
    using Duration = std::chrono::milliseconds;
    using Clock = std::function<Duration()>;
    static constexpr Duration kTick{100}; // timeouts and deadlines count down in such steps

    explicit CallbackTable(Clock clock = {}); // the steady clock when empty
    ~CallbackTable();

    CallbackId NewCallbackId() { return ++lastId_; }
    // Again: without the callbacks that it had.
    void RegisterOwner(Owner owner);
    void UnregisterOwner(Owner owner);

    // In place of the one that the id has. Ignored without a function or a registered owner.
    void AddCallback(CallbackId id, Owner owner, bool isOneShot, PlayerCallbackFn function);
    void AddOneShotCallback(CallbackId id, Owner owner, PlayerCallbackFn function);
    void RemoveCallback(CallbackId id);

    void SetTimeout(Duration delay, Owner owner, PlayerCallbackFn function);
    CallbackId SetInterval(Duration interval, Owner owner, PlayerCallbackFn function);
    // The id is posted then, if it still has a callback.
    void SetDeadline(CallbackId id, Duration time);
    void PostCallback(CallbackId id, std::unique_ptr<IAsync_CallbackParam> argument = nullptr);
    // Adds a one-shot callback, and posts it.
    void Post(Owner owner, std::function<void()> work);

    // The main thread's. A timer that is late gives one tick. Answers how long it is until the next.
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
    std::map<CallbackId, Duration> timeouts_, deadlines_; // what is left of them
    std::map<CallbackId, Timer> intervals_;
    Timer tick_;
};

} // namespace kivo::lanternplay
