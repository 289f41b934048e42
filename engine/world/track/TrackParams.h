#pragma once

#include "engine/math3d/Quaternion.h"
#include "engine/world/track/TrackMotion.h"

#include <span>
#include <variant>

// Parameters for tracks that C++ code creates. Effects use the records in SfxTrackData.h.

namespace kivo::world {

// For the types Translate, Line and Scale. Scale uses start and end as scales.
struct TrackLineParams {
    bool loop = true;
    math3d::Vector3 start, end = {10, 0, 0};
    MotionTiming timing;
    TrackOrientation orientation; // only for lines
};

struct TrackRotateParams {
    bool loop = true;
    math3d::Vector3 axis = {0, 1, 0};
    float startAngle = 0, endAngle = 360; // degrees
    MotionTiming timing;                  // its speed is in radians per second
};

// Each channel has one value for each time, one for all times, or none. All data is copied.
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
