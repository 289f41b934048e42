/*
 * Recognizes a quick stroke of one finger. Each move copies the first and the latest position from
 * track 0, and lifting the last finger compares their distance with the minimum and turns the
 * stroke into a direction. Scripts read the result through properties while the gesture is
 * successful.
 */
#include "engine/game/input/GestureSweep.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IGestureMgr.h"
#include "engine/math3d/Angles.h"

#include <cmath>

namespace kivo::game {

using common::LogPrint;

static constexpr int kLevel = common::LogLevel::FrameTrace;
static constexpr float kTimeLimit = 0.5f; // seconds

int GestureSweep::GetType() const { return IGestureMgr::kSweep; }

void GestureSweep::OnTouchesBegan(const TouchList &touches) {
    // Has to precede the call of the base class, which leaves the Ready state.
    if (state_ == GestureState::Ready) start_ = end_ = {};
    GestureBase::OnTouchesBegan(touches);
}

// GestureBase asks this at every press and move, so a slow stroke fails while the finger is still
// down.
bool GestureSweep::ShouldFail() const { return touches_.size() > 1 || IsOver(startFrame_, kTimeLimit); }

GestureState GestureSweep::Evaluate(bool final) {
    const Track &track = tracks_[0];
    if (!final) {
        if (!track.hasMoved) return GestureState::Failed;
        start_ = track.first;
        end_ = track.latest;
        LogPrint(kLevel, "[TOUCH] \t\tStart point = (%d, %d)", start_.x, start_.y);
        LogPrint(kLevel, "[TOUCH] \t\tEnd point = (%d, %d)", end_.x, end_.y);
        return state_;
    }
    // Without a move both points are still zero, so a mere tap has distance 0 and is too short.
    const float distance = SquaredDistance(start_, end_);
    LogPrint(kLevel, "[TOUCH] \t\tSqruare Distance = %g", distance);
    if (maxTouches_ != 1 || distance < minSquaredDistance_) return GestureState::Failed;
    direction_ = FindDirection();
    return GestureState::Success;
}

// Each direction is in the middle of its sector.
int GestureSweep::FindDirection() const {
    const auto count = static_cast<float>(directionCount_);
    float angle = std::atan2(static_cast<float>(end_.y - start_.y), static_cast<float>(end_.x - start_.x));
    // atan2 returns negative angles for the upper half, as y grows downwards. Up is -90 degrees
    // and becomes 270.
    if (angle < 0) angle += math3d::kTurn;
    // Adding half a sector centres the sectors on their directions. With 8 directions, 350 degrees
    // becomes 372.5, which is sector 8.
    const int sector = static_cast<int>((angle + math3d::kPi / count) / math3d::kTurn * count);
    // The remainder turns sector 8 back into 0, right. The factor keeps the result in eighths:
    // with 4 directions, down is sector 1 and gives 2.
    return sector % directionCount_ * (8 / directionCount_);
}

bool GestureSweep::GetProperty(std::string_view name, void *value) const {
    if (name == "start")
        *static_cast<Point *>(value) = start_;
    else if (name == "end")
        *static_cast<Point *>(value) = end_;
    else if (name == "direction")
        *static_cast<int *>(value) = direction_;
    else
        return false;
    return true;
}

bool GestureSweep::SetProperty(std::string_view name, const void *value) {
    if (name == "min_dist_ratio") {
        // Converted to pixels at once, with the window's present size.
        minSquaredDistance_ = SquaredDistance(*static_cast<const float *>(value));
    } else if (name == "dir_count") {
        const int count = *static_cast<const int *>(value);
        // Both values divide 8, which FindDirection relies on. Other values leave the setting
        // alone but still return true.
        if (count == 4 || count == 8) directionCount_ = count;
    } else {
        return false;
    }
    return true;
}

} // namespace kivo::game
