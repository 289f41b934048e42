/*
 * Computes a number from a time of the clock. Setup reduces the timing to a start, a velocity and
 * an acceleration, LocalTime folds the time into one way, and Evaluate puts the result into one
 * formula, or into a cosine for a swing.
 */
#include "engine/world/track/TrackMotion.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

MotionType TrackMotion::Setup(float start, float end, const MotionTiming &timing) {
    *this = {};
    start_ = start;
    const float distance = end - start, time = timing.duration;
    // Doubled because ping-pong stores twice the time. A rejected motion keeps zero velocity, so
    // Evaluate returns the start.
    const bool moves = std::abs(distance) >= math3d::kTolerance && time > math3d::kTolerance && std::isfinite(2 * time);
    if (!moves || timing.type == MotionType::None) return type_;

    type_ = timing.type;
    playMode_ = timing.playMode;
    duration_ = playMode_ == PlayMode::PingPong ? 2 * time : time;
    if (type_ == MotionType::Steady) {
        velocity_ = distance / time;
    } else if (type_ == MotionType::Accelerated) {
        velocity_ = timing.speed / 1000;
        // Solves distance = v * t + a * t * t / 2 for a. For 10 units in 1000 ms at 5 units per
        // second, v is 0.005 and covers 5 units; a = 0.00001 adds the other 5.
        acceleration_ = 2 * (distance - velocity_ * time) / (time * time);
    } else if (type_ == MotionType::Swing) {
        velocity_ = distance / 2;
    }
    return type_;
}

float TrackMotion::LocalTime(float time) const {
    if (IsStill()) return 0;
    switch (playMode_) {
    case PlayMode::Loop:
        return time - std::trunc(time / duration_) * duration_;
    case PlayMode::PingPong:
        // With 1000 ms one way, the duration is 2000, and time 1500 gives 500.
        return std::min(time, duration_ - time);
    case PlayMode::Once:
        return std::min(time, duration_);
    }
    return 0;
}

float TrackMotion::Evaluate(float time) const {
    const float t = LocalTime(time);
    if (type_ == MotionType::Swing) return start_ + velocity_ - velocity_ * std::cos(math3d::kTurn * t / duration_);
    return start_ + velocity_ * t + acceleration_ * t * t / 2;
}

} // namespace kivo::world
