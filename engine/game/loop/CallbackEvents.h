#pragma once

#include "engine/common/IEvent.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IGame.h"
#include "engine/game/IGestureMgr.h"
#include "engine/loading/AsyncData.h"

#include <cmath>
#include <utility>

// Events that call a callback. Invoke() of the callback calls it, and IsSame(object) tells whether it would call that
// object. For scripts, it is a python::PyCallback.

namespace kivo::game {

template <class Callback>
class CallbackEvent : public common::EventBase {
public:
    explicit CallbackEvent(Callback callback) : callback_(std::move(callback)) {}

    void Fire() override { callback_.Invoke(); }
    bool IsScriptCall() const override { return true; }
    bool Find(const void *callable) const override { return callback_.IsSame(callable); }

private:
    Callback callback_;
};

// Fires when the game processes its next events.
template <class Callback>
class GameEvent : public CallbackEvent<Callback> {
public:
    using CallbackEvent<Callback>::CallbackEvent;
    const char *GetTypeName() const override { return " GameEvent"; }
    bool IsReady() override { return true; }
};

// Fires in every frame in which the gesture succeeds.
template <class Callback>
class GestureEvent final : public CallbackEvent<Callback> {
public:
    GestureEvent(int gesture, Callback callback) : CallbackEvent<Callback>(std::move(callback)), gesture_(gesture) {}
    const char *GetTypeName() const override { return "GestureEvent"; }
    bool IsReady() override { return common::g_interfaces.gestureMgr->IsGestureSuccess(gesture_); }
    bool IsOnce() const override { return false; }

private:
    int gesture_;
};

} // namespace kivo::game

namespace kivo::common {

// Replaces an AsyncEvent if the load is already done. Fires when the game processes its next events.
template <class Callback>
class ImmeEvent final : public game::GameEvent<Callback> {
public:
    using game::GameEvent<Callback>::GameEvent;
    const char *GetTypeName() const override { return " ImmeEvent"; }
    bool Find(const void *) const override { return false; }
};

// Fires when a loading task is done or has failed. The event owns the task.
template <class Callback>
class AsyncEvent : public game::CallbackEvent<Callback> {
public:
    AsyncEvent(AsyncData &task, Callback callback) : game::CallbackEvent<Callback>(std::move(callback)), task_(task) {
        task.autoRelease = false;
    }
    const char *GetTypeName() const override { return " AsyncEvent"; }
    bool IsReady() override { return task_.GetProgress() <= 0; }
    bool Matches(const void *object) const override { return object == &task_; }
    void Release() override {
        task_.Release();
        delete this;
    }

private:
    AsyncData &task_;
};

} // namespace kivo::common

namespace kivo::utils {

// Counts down the time until something is due. Precise enough to find the right frame even after a long time.
class Countdown {
public:
    // In milliseconds, as all times here.
    explicit Countdown(double time) : left_(time) {}
    // Call once per frame. Returns true if the time is up.
    bool Pass(double frame) {
        constexpr double second = 1000, near = 0.01; // `near` allows for rounding: six frames of 1/60 s are 0.1 s
        passed_ += frame;
        // Subtracting whole seconds causes no rounding error. If each frame were subtracted from a week, the errors
        // would add up.
        if (passed_ >= second) {
            left_ -= second;
            passed_ -= second;
        }
        return left_ - passed_ <= near;
    }
    // Negative if the time was exceeded.
    double GetLeft() const { return left_ - passed_; }

private:
    double left_;
    double passed_ = 0; // part of left_ that has passed
};

// Fires once, after a delay in milliseconds of the game's time.
template <class Callback>
class DelayEvent final : public game::CallbackEvent<Callback> {
public:
    // A scaled delay depends on the game's speed, and stops while that is 0.
    DelayEvent(double delay, bool isScaled, Callback callback)
        : game::CallbackEvent<Callback>(std::move(callback)), left_(delay), isScaled_(isScaled) {}
    const char *GetTypeName() const override { return "DelayEvent"; }
    bool IsReady() override {
        const game::IGame &game = *common::g_interfaces.game;
        return left_.Pass(game.GetFrameDelta() *
                          (isScaled_ ? game.GetDelayExecSpeedRate() * game.GetGlobalSpeedRate() : 1));
    }

private:
    Countdown left_;
    bool isScaled_;
};

// Fires repeatedly while it runs: once per interval on average, but at most once per frame.
template <class Callback>
class TimerEvent final : public game::CallbackEvent<Callback> {
public:
    TimerEvent(double interval, Callback callback)
        : game::CallbackEvent<Callback>(std::move(callback)), interval_(std::fmax(interval, 0)), left_(interval_) {}
    const char *GetTypeName() const override { return "TimerEvent"; }
    bool IsOnce() const override { return false; }
    bool IsReady() override {
        const game::IGame &game = *common::g_interfaces.game;
        if (!isRunning_ || game.GetFrameCount() == startFrame_) return false;
        if (!left_.Pass(game.GetFrameDelta())) return false;
        // If a frame is longer than the interval, the timer fires only once.
        left_ = Countdown(std::fmax(left_.GetLeft() + interval_, 0));
        return true;
    }
    // Does nothing if an earlier callback in the same frame has stopped the timer.
    void Fire() override {
        if (isRunning_) game::CallbackEvent<Callback>::Fire();
    }
    void SetRunning(bool run) {
        isRunning_ = run;
        left_ = Countdown(interval_);
        startFrame_ = common::g_interfaces.game->GetFrameCount();
    }

private:
    bool isRunning_ = false;
    double interval_; // ms
    Countdown left_;
    int startFrame_ = 0; // the length of this frame is not counted
};

} // namespace kivo::utils
