/*
 * Generates a random path of Bezier curves from points in a box, and places the track on it by
 * time. SetPath has to succeed first. GetMotion then takes steps until the current straight piece
 * reaches the time, and a step past the end of a curve starts the next. Only the current curve and
 * piece are stored.
 */
#include "engine/world/track/TrackCurveBoxed.h"

#include "engine/utils/Random.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr int kMaxDraws = 20;
// If the clock jumps further than this, the rest of the path is skipped.
constexpr int kMaxSteps = 100000;

// Shared by all tracks, so that no two take the same path.
utils::Random &GetRandom() {
    static utils::Random random = [] {
        utils::Random seeded;
        seeded.Seed(0x12345678);
        return seeded;
    }();
    return random;
}

} // namespace

bool TrackCurveBoxed::Init(const TrackParams &) {
    clock_.loop = false;
    return true;
}

bool TrackCurveBoxed::SetPath(const Path &path) {
    const Vector3 &half = path.halfExtents;
    for (float number : {half.x, half.y, half.z, path.speed, path.step})
        if (!(number > 0) || !std::isfinite(number)) return false;
    // Must precede the draws below, which read the box from path_.
    path_ = path;
    curve_ = {Vector3{}, RandomPointInBox(), RandomPointInBox(), RandomPointInBox()};
    along_ = 0;
    pieceStart_ = pieceEnd_ = {};
    pieceStartTime_ = pieceEndTime_ = 0;
    clock_.ResetUnbounded();
    SetTime(0);
    return true;
}

bool TrackCurveBoxed::IsInsideBox(const Vector3 &point) const {
    const Vector3 &half = path_.halfExtents;
    return std::abs(point.x) <= half.x && std::abs(point.y) <= half.y && std::abs(point.z) <= half.z;
}

Vector3 TrackCurveBoxed::RandomPointInBox() const {
    const auto draw = [](float half) { return GetRandom().NextFloat(-half, half); };
    return {draw(path_.halfExtents.x), draw(path_.halfExtents.y), draw(path_.halfExtents.z)};
}

// Tries to find a random point that does not lead back.
Vector3 TrackCurveBoxed::RandomPointAhead(const Vector3 &behind, const Vector3 &from) const {
    const Vector3 back = (behind - from).Normalized();
    Vector3 point;
    for (int draw = 0; draw < kMaxDraws; ++draw) {
        point = RandomPointInBox();
        // Accepts a point more than 60 degrees away from the way back, as the cosine of 60 degrees
        // is 0.5. After the last draw, the point is taken anyway.
        if ((point - from).Normalized().Dot(back) < 0.5f) break;
    }
    return point;
}

void TrackCurveBoxed::StartCurve() {
    auto &[start, first, second, end] = curve_;
    const Vector3 tangent = end - second;
    start = end;
    // Continuing along the old tangent avoids a kink at the joint. If the old curve ended with x
    // going from 2 to 6, this point is at 8, or at 7 if 8 is outside the box.
    first = start + tangent * (IsInsideBox(start + tangent * 0.5f) ? 0.5f : 0.25f);
    second = RandomPointAhead(start, first);
    end = RandomPointAhead(first, second);
    along_ = 0;
}

void TrackCurveBoxed::TakeStep() {
    along_ += path_.step;
    // With a step of 0.4, the fractions are 0.4, 0.8 and then 0 of the next curve. That point is
    // the old curve's end, so the path has no gap.
    if (along_ > 1) StartCurve();
    pieceStart_ = pieceEnd_;
    pieceEnd_ = math3d::BezierPoint(curve_[0], curve_[1], curve_[2], curve_[3], along_);
    pieceStartTime_ = pieceEndTime_;
    pieceEndTime_ += (pieceEnd_ - pieceStart_).Length() / path_.speed;
}

void TrackCurveBoxed::GetMotion(float time, Transform &motion) {
    if (path_.step == 0) return;
    for (int steps = 0; time > pieceEndTime_; ++steps) {
        // TakeStep then starts its piece at `time`, which ends the loop.
        if (steps == kMaxSteps) pieceEndTime_ = time;
        TakeStep();
    }
    const Vector3 direction = (pieceEnd_ - pieceStart_).Normalized();
    motion.position = pieceStart_ + direction * (float(std::max(time - pieceStartTime_, 0.0)) * path_.speed);
    if (!direction.IsZero()) motion.SetOrient(direction, {0, 1, 0});
}

} // namespace kivo::world
