#pragma once

#include "engine/world/track/TrackBase.h"

#include <array>

namespace kivo::world {

// Moves forever on a smooth random path inside a box around the origin, at constant speed and facing forward. The path
// is generated on the way, and cannot be played backwards. No file or script can set the box, and without one the track
// does not move.
class TrackCurveBoxed final : public TrackBase {
public:
    struct Path {
        math3d::Vector3 halfExtents;
        float speed = 0; // units per millisecond
        float step = 0;  // each curve is divided into straight pieces of this fraction
    };

    // Starts at the origin. False unless all values are above 0 and finite.
    bool SetPath(const Path &path);
    bool IsInsideBox(const math3d::Vector3 &point) const;

    bool Init(const TrackParams &) override;
    bool InitFromEffectData(const SfxTrackData &) override { return true; }

private:
    void GetMotion(float time, Transform &motion) override;
    void TakeStep();
    void StartCurve();
    math3d::Vector3 RandomPointInBox() const;
    math3d::Vector3 RandomPointAhead(const math3d::Vector3 &behind, const math3d::Vector3 &from) const;

    Path path_;
    std::array<math3d::Vector3, 4> curve_; // Bezier
    float along_ = 0;                      // fraction of the curve at pieceEnd_
    math3d::Vector3 pieceStart_, pieceEnd_;
    double pieceStartTime_ = 0, pieceEndTime_ = 0;
};

} // namespace kivo::world
