#pragma once

#include "engine/world/track/TrackBase.h"

#include <array>

namespace kivo::world {

// Wanders for ever on a smooth random path inside a box about the origin, at a steady speed and facing where it goes.
// The path is made as it is walked, and never walked back. No file or script gives it a box, and without one it stands.
class TrackCurveBoxed final : public TrackBase {
public:
    struct Path {
        math3d::Vector3 halfExtents;
        float speed = 0; // units a millisecond
        float step = 0;  // the curves are walked in straight pieces of this fraction
    };

    // Starts at the origin. False unless all is above 0.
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
    float along_ = 0;                      // of the curve, at pieceEnd_
    math3d::Vector3 pieceStart_, pieceEnd_;
    double pieceStartTime_ = 0, pieceEndTime_ = 0;
};

} // namespace kivo::world
