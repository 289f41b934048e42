/*
 * Keeps track of the fingers and drives the state machine that the gestures share. Each touch
 * event first updates the tracks, then asks the subclass through ShouldFail and Evaluate what the
 * touches mean, and stores the answer with SetState. A failed gesture stays failed until the last
 * finger is lifted, so the rest of the same stroke cannot start a new one. Time and distance
 * helpers give the subclasses limits that do not depend on frame rate or window size.
 */
#include "engine/game/input/GestureBase.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGame.h"

#include <algorithm>

namespace kivo::game {

using common::g_interfaces;
using common::LogPrint;

static constexpr int kLevel = common::LogLevel::FrameTrace;

static const char *NameOf(GestureState state) {
    // The order must match GestureState, whose values are the indices.
    static constexpr const char *names[] = {"Ready", "Recognizing", "Failed", "Success"};
    return names[static_cast<int>(state)];
}

// --- time and distance

int GestureBase::GetFrame() { return g_interfaces.game->GetLogicFrameCount(); }

// At 30 frames per second, half a second is 15 frames: a difference of 15 is not over yet, 16 is.
bool GestureBase::IsOver(int sinceFrame, float seconds) {
    return static_cast<float>(GetFrame() - sinceFrame) >
           static_cast<float>(g_interfaces.game->GetFrameRate()) * seconds;
}

float GestureBase::SquaredDistance(const Point &a, const Point &b) {
    // Widened to 64 bits before subtracting, so that neither the differences nor their squares
    // overflow an int.
    const int64_t x = int64_t{a.x} - b.x, y = int64_t{a.y} - b.y;
    return static_cast<float>(x * x) + static_cast<float>(y * y);
}

// In a window of 1280 x 720, a ratio of 0.05 is 36 pixels, so the result is 1296. Comparing
// squares saves the square root. The window is measured now; a stored result does not follow a
// later resize.
float GestureBase::SquaredDistance(float ratio) {
    const RenderSettings &window = g_interfaces.game->GetRenderSettings();
    const float distance = static_cast<float>(std::min(window.clientWidth, window.clientHeight)) * ratio;
    return distance * distance;
}

// --- fingers

void GestureBase::Track::Update(const toolkit::Touch &touch) {
    LogPrint(kLevel, "[TOUCH] \t\tPosition = (%d, %d)", touch.x, touch.y);
    latest = {touch.x, touch.y};
    // Set by any update, even if the position is still the same.
    hasMoved = true;
}

void GestureBase::TrackBegan(const TouchList &touches) {
    for (const auto &touch : touches) {
        // An id that is already tracked counts as a move, so its first position survives.
        if (auto known = touches_.find(touch->id); known != touches_.end()) {
            LogPrint(kLevel, "[TOUCH] \tOld touch #%zu", known->second);
            tracks_[known->second].Update(*touch);
        } else if (const size_t index = touches_.size(); index < kMaxTouches) {
            // A finger that comes down while no other is tracked gets index 0, the track that
            // sweeps and taps read.
            touches_.emplace(touch->id, index);
            maxTouches_ = std::max(maxTouches_, touches_.size());
            // Also resets `hasMoved`, which would otherwise remain from the previous finger on
            // this track.
            tracks_[index] = {{touch->x, touch->y}, {touch->x, touch->y}};
            LogPrint(kLevel, "[TOUCH] \tNew touch #%zu", index);
            LogPrint(kLevel, "[TOUCH] \tMax touches = %zu", maxTouches_);
            LogPrint(kLevel, "[TOUCH] \t\tPosition = (%d, %d)", touch->x, touch->y);
        }
    }
}

void GestureBase::TrackMoved(const TouchList &touches) {
    for (const auto &touch : touches) {
        auto known = touches_.find(touch->id);
        // Fingers that were down before the gesture was activated, or that exceeded kMaxTouches,
        // have no track.
        if (known == touches_.end()) continue;
        LogPrint(kLevel, "[TOUCH] \tTouch #%zu", known->second);
        tracks_[known->second].Update(*touch);
    }
}

void GestureBase::TrackEnded(const TouchList &touches) {
    for (const auto &touch : touches)
        if (auto known = touches_.extract(touch->id)) LogPrint(kLevel, "[TOUCH] \tRemove touch #%zu", known.mapped());
}

// --- states

void GestureBase::SetState(GestureState state) {
    if (state == state_) return;
    state_ = state;
    LogPrint(kLevel, "[TOUCH] \tState change to [%s]", NameOf(state));
}

// ShouldFail comes first, so Evaluate(false) only sees touches that are still allowed.
GestureState GestureBase::EvaluateTouches() { return ShouldFail() ? GestureState::Failed : Evaluate(false); }

void GestureBase::OnTouchesBegan(const TouchList &touches) {
    LogPrint(kLevel, "[TOUCH] Touch began (%d) with state [%s]", GetType(), NameOf(state_));
    // Reset only when no finger is down. A second finger that comes and goes during a gesture
    // therefore still counts at its end.
    if (touches_.empty()) maxTouches_ = 0;
    TrackBegan(touches);
    // The tracks and the start frame have to be up to date before ShouldFail below, which may read
    // both.
    if (state_ == GestureState::Ready) {
        startFrame_ = GetFrame();
        LogPrint(kLevel, "[TOUCH] \tNew gesture started");
        LogPrint(kLevel, "[TOUCH] \tStart tick = %d", startFrame_);
    } else if (IsSuccess()) {
        LogPrint(kLevel, "[TOUCH] \tNew gesture started with time is not out");
    }
    if (state_ != GestureState::Failed) SetState(ShouldFail() ? GestureState::Failed : GestureState::Recognizing);
}

void GestureBase::OnTouchesMoved(const TouchList &touches) {
    LogPrint(kLevel, "[TOUCH] Touch move (%d) with state [%s]", GetType(), NameOf(state_));
    if (state_ != GestureState::Recognizing) return;
    TrackMoved(touches);
    SetState(EvaluateTouches());
}

void GestureBase::OnTouchesEnded(const TouchList &touches) {
    LogPrint(kLevel, "[TOUCH] Touch end (%d) with state [%s]", GetType(), NameOf(state_));
    if (touches_.empty()) return; // the touch began before the gesture was activated
    TrackEnded(touches);
    if (!touches_.empty()) {
        if (state_ == GestureState::Recognizing) SetState(EvaluateTouches());
        return;
    }
    LogPrint(kLevel, "[TOUCH] \tAll touches ended");
    // A gesture that has already failed is not evaluated again.
    const GestureState result = state_ == GestureState::Recognizing ? Evaluate(true) : GestureState::Failed;
    // With no finger left, a failure can return to Ready at once. The result may also be
    // Recognizing, as with taps that wait for the next one.
    SetState(result == GestureState::Failed ? GestureState::Ready : result);
    if (IsSuccess()) LogPrint(kLevel, "[TOUCH] \tEnd tick = %d", GetFrame());
}

void GestureBase::OnTouchesCancelled() {
    touches_.clear();
    // A success survives the cancellation, so that it can still be seen until the next Update.
    if (!IsSuccess()) SetState(GestureState::Ready);
}

void GestureBase::Update() {
    if (IsSuccess()) SetState(GestureState::Ready);
}

} // namespace kivo::game
