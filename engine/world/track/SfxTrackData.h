#pragma once

#include "engine/world/track/KeyCurve.h"
#include "engine/world/track/TrackTypes.h"

#include <string>
#include <variant>

// The tracks that effect files describe. Plain values, initialized with the defaults of the files.
// `timeLen` is the time for one way, in seconds.

namespace kivo::world {

struct SfxTrackDirectionData {
    math3d::Vector3 forward = {0, 0, 1};
    float roll = 0; // radians
};

struct SfxTrackLineData {
    math3d::Vector3 startPos, endPos;
    float timeLen = 0;
    PlayMode cycleType = PlayMode::PingPong;
    bool rotByTan = false; // faces the direction of motion
};

struct SfxTrackCircleData {
    math3d::Vector3 axesDir = {0, 1, 0};
    float timeLen = 0;
    float startAngle = 0, endAngle = 360; // degrees
    PlayMode cycleType = PlayMode::Loop;
    KeyCurve radius; // its time goes from 0 to 1 over the whole clock
};

struct SfxTrackRotateData {
    float timeLen = 0;
    PlayMode cycleType = PlayMode::Loop;
    math3d::Vector3 axesDir = {0, 1, 0};
    float startAngle = 0, endAngle = 360; // degrees
};

struct SfxTrackScaleData {
    KeyCurve xScale, yScale, zScale; // their time goes from 0 to 1 over one way
    float timeLen = 0;
    PlayMode cycleType = PlayMode::PingPong;
    bool yzCopyFromX = false; // already applied by the reader
};

struct SfxTrackSampleData {
    std::string trackSampledName; // a track file, which is stretched to timeLen
    float timeLen = 1;
    // The offset. Its angles are radians and apply about Y, then Z, then X.
    math3d::Vector3 trkPosition, trkRotate, trkScale = {1, 1, 1};
    PlayMode cycleType = PlayMode::Loop;
};

struct SfxTrackSplineData {
    VectorKeyCurve trans; // time in seconds
    PlayMode cycleType = PlayMode::Once;
    float timeLen = 1;
};

// Its index is the "TrackType" of effect files.
struct SfxTrackData : std::variant<SfxTrackDirectionData, SfxTrackLineData, SfxTrackCircleData, SfxTrackRotateData,
                                   SfxTrackScaleData, SfxTrackSampleData, SfxTrackSplineData> {
    using variant::variant;

    TrackType GetTrackType() const {
        using enum TrackType;
        constexpr TrackType kTypes[] = {Direction, Line, Circle, Rotate, Scale, Sampled, Spline};
        return kTypes[index()];
    }
};

} // namespace kivo::world
