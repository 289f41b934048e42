#pragma once

#include "engine/world/track/TrackTypes.h"

namespace kivo::world {

enum class MotionType : int32_t {
    None = 0,
    Steady = 1,
    Accelerated = 2, // from its first speed, just so that it arrives in time
    Swing = 3,       // to the end and back within one period, as a cosine
};

// How a number gets from its start to its end.
struct MotionTiming {
    float duration = 1; // milliseconds, one way
    float speed = 0;    // units a second at the start; for MotionType::Accelerated
    MotionType type = MotionType::Steady;
    PlayMode playMode = PlayMode::Loop;
};

// One number over time: a distance, an angle, a progress. A plain value. Times are milliseconds.
class TrackMotion {
public:
    // Gives the type that it keeps: None without a way to go or a time to go it in.
    MotionType Setup(float start, float end, const MotionTiming &timing);

    bool IsStill() const { return type_ == MotionType::None; }
    PlayMode GetPlayMode() const { return playMode_; }
    // There and back for ping-pong; 0 when it is still.
    float GetDuration() const { return duration_; }

    // The time since the start of the way, at a clock's time.
    float LocalTime(float time) const;
    float Evaluate(float time) const;

private:
    float start_ = 0;
    float duration_ = 0;
    MotionType type_ = MotionType::None;
    PlayMode playMode_ = PlayMode::Loop;
    float velocity_ = 0; // of a swing: its amplitude
    float acceleration_ = 0;
};

} // namespace kivo::world
