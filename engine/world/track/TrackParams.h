#pragma once

#include "engine/math3d/Quaternion.h"
#include "engine/world/track/TrackMotion.h"

#include <span>
#include <variant>

// What C++ gives a track when it makes one. Effects have records of their own, in SfxTrackData.h.

namespace kivo::world {

// For the kinds translate, line and scale; the last takes start and end as scales.
struct TrackLineParams {
    bool loop = true;
    math3d::Vector3 start, end = {10, 0, 0};
    MotionTiming timing;
    TrackOrientation orientation; // of a line only
};

struct TrackRotateParams {
    bool loop = true;
    math3d::Vector3 axis = {0, 1, 0};
    float startAngle = 0, endAngle = 360; // degrees
    MotionTiming timing;                  // its speed in radians a second
};

// Each channel has a value for every time, one for all of them, or none. All is copied.
struct TrackSampledParams {
    bool loop = true;
    PlayMode playMode = PlayMode::Loop;
    TrackOrientation orientation;
    std::span<const float> times;
    std::span<const math3d::Vector3> positions;
    std::span<const math3d::Quaternion> rotations;
    std::span<const math3d::Vector3> scales;
};

struct TrackParams : std::variant<TrackLineParams, TrackRotateParams, TrackSampledParams> {
    using variant::variant;
};

} // namespace kivo::world
