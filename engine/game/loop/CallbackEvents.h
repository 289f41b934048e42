#pragma once

#include "engine/common/IEvent.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IGame.h"
#include "engine/game/IGestureMgr.h"
#include "engine/loading/AsyncData.h"

#include <cmath>
#include <utility>

// Events that run a callback: its Invoke() calls it, IsSame(object) tells whether it calls that object. Scripts'
// callbacks are python::PyCallback.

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

// Fires with the game's next events.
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

// In place of an AsyncEvent, for a load that is done already: fires with the game's next events.
template <class Callback>
class ImmeEvent final : public game::GameEvent<Callback> {
public:
    using game::GameEvent<Callback>::GameEvent;
    const char *GetTypeName() const override { return " ImmeEvent"; }
    bool Find(const void *) const override { return false; }
};

// Fires once a loading task is done or has failed. The event owns the task from its making on.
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

// Fires once, after so many milliseconds of the game's time.
template <class Callback>
class DelayEvent final : public game::CallbackEvent<Callback> {
public:
    // A scaled delay passes with the game's speed, and stands still when that is 0.
    DelayEvent(float delay, bool isScaled, Callback callback)
        : game::CallbackEvent<Callback>(std::move(callback)), delay_(delay), isScaled_(isScaled) {}
    const char *GetTypeName() const override { return "DelayEvent"; }
    bool IsReady() override {
        const game::IGame &game = *common::g_interfaces.game;
        elapsed_ += game.GetFrameDelta() * (isScaled_ ? game.GetDelayExecSpeedRate() * game.GetGlobalSpeedRate() : 1);
        return elapsed_ >= delay_;
    }

private:
    float delay_;
    bool isScaled_;
    float elapsed_ = 0;
};

// Fires again and again while it runs, on whole frames and on average once an interval.
template <class Callback>
class TimerEvent final : public game::CallbackEvent<Callback> {
public:
    TimerEvent(float interval, Callback callback)
        : game::CallbackEvent<Callback>(std::move(callback)), interval_(std::fmin(std::fmax(interval, 0), kLongest)),
          frameTime_(1000.0f / float(common::g_interfaces.game->GetFrameRate())) {}
    const char *GetTypeName() const override { return "TimerEvent"; }
    bool IsOnce() const override { return false; }
    bool IsReady() override {
        if (!isRunning_ || common::g_interfaces.game->GetFrameCount() < nextFrame_) return false;
        Schedule();
        return true;
    }
    void SetRunning(bool run) {
        isRunning_ = run;
        if (run) Schedule();
    }

private:
    static constexpr float kLongest = 1e9f; // ms; the frames until then can be counted

    void Schedule() {
        const float wait = interval_ + carry_;
        int frames = int(wait / frameTime_);
        if (wait > float(frames) * frameTime_) ++frames;
        nextFrame_ = common::g_interfaces.game->GetFrameCount() + frames;
        carry_ = wait - float(frames) * frameTime_;
    }

    bool isRunning_ = false;
    float interval_;  // ms
    float frameTime_; // ms
    float carry_ = 0; // by how much the next firing is late, as a negative number of ms
    int nextFrame_ = 0;
};

} // namespace kivo::utils
