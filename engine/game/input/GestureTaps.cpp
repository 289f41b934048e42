/*
 * Counts taps of one finger near the first one. Each lift in time adds a tap and leaves the
 * gesture in Recognizing, where it waits without a finger for the next press. It succeeds as soon
 * as the maximum is reached, or in Update when the wait is over.
 */
#include "engine/game/input/GestureTaps.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGestureMgr.h"

#include <algorithm>

namespace kivo::game {

static constexpr float kMaxTapTime = 0.2f; // seconds
static constexpr float kMaxWait = 0.2f;    // seconds, for the next tap

int GestureTaps::GetType() const { return IGestureMgr::kTaps; }

void GestureTaps::OnTouchesBegan(const TouchList &touches) {
    // Read before the base class changes the state.
    const bool isFirst = state_ == GestureState::Ready;
    GestureBase::OnTouchesBegan(touches);
    if (isFirst) {
        taps_ = 0;
        firstTap_ = tracks_[0].first;
        common::LogPrint(common::LogLevel::FrameTrace, "[TOUCH] First tap point: (%d, %d)", firstTap_.x, firstTap_.y);
    } else if (SquaredDistance(firstTap_, tracks_[0].first) > maxSquaredDistance_) {
        // Measured from the first tap, not from the previous one, so a series of taps cannot
        // wander away.
        SetState(GestureState::Failed);
    }
    downFrame_ = GetFrame();
}

bool GestureTaps::ShouldFail() const {
    // Also fails a finger that slides too far during a tap.
    return touches_.size() > 1 || SquaredDistance(tracks_[0].first, tracks_[0].latest) > maxSquaredDistance_;
}

GestureState GestureTaps::Evaluate(bool final) {
    if (!final) return state_;
    // The time limit applies to each tap by itself, from its own press.
    if (maxTouches_ != 1 || IsOver(downFrame_, kMaxTapTime)) return GestureState::Failed;
    upFrame_ = GetFrame();
    taps_ = std::min(taps_ + 1, maxTaps_);
    // With a maximum of 2, the second tap succeeds at once. The default maximum is so large that
    // in practice the wait in Update ends the gesture.
    return taps_ == maxTaps_ ? GestureState::Success : state_;
}

void GestureTaps::Update() {
    // Ends the previous success first. In the other order, a success set below would be gone
    // before anyone could see it.
    GestureBase::Update();
    const bool isWaiting = state_ == GestureState::Recognizing && touches_.empty();
    // At 30 frames per second the wait is 6 frames, so the seventh frame after the lift brings the
    // success.
    if (isWaiting && IsOver(upFrame_, kMaxWait)) SetState(GestureState::Success);
}

bool GestureTaps::GetProperty(std::string_view name, void *value) const {
    if (name == "taps")
        *static_cast<int *>(value) = taps_;
    else if (name == "point")
        *static_cast<Point *>(value) = firstTap_;
    else
        return false;
    return true;
}

bool GestureTaps::SetProperty(std::string_view name, const void *value) {
    if (name == "max_taps")
        maxTaps_ = *static_cast<const int *>(value);
    else if (name == "max_dist_ratio")
        maxSquaredDistance_ = SquaredDistance(*static_cast<const float *>(value));
    else
        return false;
    return true;
}

} // namespace kivo::game
