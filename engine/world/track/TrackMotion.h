#pragma once

#include "engine/world/track/TrackTypes.h"

namespace kivo::world {

enum class MotionType : int32_t {
    None = 0,
    Steady = 1,
    Accelerated = 2, // starts with the given speed, and accelerates so that it arrives in time
    Swing = 3,       // to the end and back within one period, as a cosine
};

// How a number gets from its start to its end.
struct MotionTiming {
    float duration = 1; // milliseconds, one way
    float speed = 0;    // units per second at the start; for MotionType::Accelerated
    MotionType type = MotionType::Steady;
    PlayMode playMode = PlayMode::Loop;
};

// One number over time: a distance, an angle, a progress. A plain value. Times are milliseconds.
class TrackMotion {
public:
    // Returns the resulting type. It is None if start and end are equal or the duration is 0.
    MotionType Setup(float start, float end, const MotionTiming &timing);

    bool IsStill() const { return type_ == MotionType::None; }
    PlayMode GetPlayMode() const { return playMode_; }
    // Both ways for ping-pong. 0 if the number does not change.
    float GetDuration() const { return duration_; }

    // Returns the time since the start of the way, for a time of the clock. For ping-pong, it runs backwards on the way
    // back.
    float LocalTime(float time) const;
    float Evaluate(float time) const;

private:
    float start_ = 0;
    float duration_ = 0;
    MotionType type_ = MotionType::None;
    PlayMode playMode_ = PlayMode::Loop;
    float velocity_ = 0; // for a swing: its amplitude
    float acceleration_ = 0;
};

} // namespace kivo::world
