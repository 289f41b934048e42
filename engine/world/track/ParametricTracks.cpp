/*
 * Computes motion from a few parameters or curves: lines, scaling, turns, circles, a fixed
 * direction and a path of positions. A track is set up from track parameters or an effect record,
 * and refuses a variant of another type without changing its state. The setup stores what
 * GetMotion needs before it ends in SetMotion, or in SetLength and Recompute. GetMotion then turns
 * a time into a distance, angle or fraction and writes only its own parts of the transform.
 */
#include "engine/world/track/ParametricTracks.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Angles.h"
#include "engine/world/track/SfxTrackData.h"
#include "engine/world/track/TrackParams.h"

namespace kivo::world {

using math3d::Matrix3;
using math3d::Vector3;

namespace {

constexpr int kVerbose = common::LogLevel::FrameTrace;
constexpr float kMinScale = 1e-5f;

// Effects move at a steady speed.
MotionTiming EffectTiming(float seconds, PlayMode mode) { return {.duration = seconds * 1000, .playMode = mode}; }

Vector3 UnitOrAsItIs(const Vector3 &v) { return v.IsZero() ? v : v.Normalized(); }

Matrix3 Turn(const Vector3 &axis, float angle) {
    Matrix3 rotation;
    rotation.MakeAxisAngle(axis, angle);
    return rotation;
}

} // namespace

void MotionTrack::SetMotion(float start, float end, const MotionTiming &timing) {
    // Setup has to come first, because the length is taken from motion_ and not from the timing.
    motion_.Setup(start, end, timing);
    SetLength(motion_.GetDuration());
    Recompute();
}

// Splits the line into a start, a unit direction and a length, so that motion_ only has to run one
// number. From (0, 0, 0) to (0, 0, 5), the direction is (0, 0, 1) and the number runs from 0 to 5.
// A line no longer than the tolerance gets a zero direction and stays at its start.
void StraightTrack::SetLine(const TrackLineParams &line) {
    const Vector3 displacement = line.end - line.start;
    start_ = line.start;
    direction_ = displacement.Length() > math3d::kTolerance ? displacement.Normalized() : Vector3{};
    SetMotion(0, displacement.Length(), line.timing);
}

// --- Translation and line

bool TrackTranslate::Init(const TrackParams &params) {
    const auto *line = std::get_if<TrackLineParams>(&params);
    if (!line) return false;
    // PlayMode::Once wins over the loop flag.
    clock_.loop = line->loop && line->timing.playMode != PlayMode::Once;
    SetLine(*line);
    return true;
}

void TrackTranslate::GetMotion(float time, Transform &motion) {
    const Vector3 displacement = direction_ * motion_.Evaluate(time);
    motion.position = start_ + displacement;
    if (!orientation_.facesForward) return;
    // Faces along the offset from the start, not along the velocity, so a track on its way back
    // does not turn round.
    motion.rotation.MakeDirectionRoll(displacement, 0);
    motion.UpdateRotationFlag();
}

bool TrackLine::Init(const TrackParams &params) {
    // Set before the base's Init, which already recomputes the result.
    if (const auto *line = std::get_if<TrackLineParams>(&params)) {
        playMode_ = line->timing.playMode;
        orientation_ = line->orientation;
    }
    return TrackTranslate::Init(params);
}

bool TrackLine::InitFromEffectData(const SfxTrackData &record) {
    const auto *line = std::get_if<SfxTrackLineData>(&record);
    return line && Init(TrackLineParams{.start = line->startPos,
                                        .end = line->endPos,
                                        .timing = EffectTiming(line->timeLen, line->cycleType),
                                        .orientation = {.facesForward = line->rotByTan}});
}

// --- Scale

bool TrackScale::Init(const TrackParams &params) {
    const auto *line = std::get_if<TrackLineParams>(&params);
    if (!line) return false;
    clock_.loop = line->loop;
    // GetMotion prefers the curves, so any left from an effect record would hide the line.
    curves_.reset();
    SetLine(*line);
    return true;
}

bool TrackScale::InitFromEffectData(const SfxTrackData &record) {
    const auto *scale = std::get_if<SfxTrackScaleData>(&record);
    if (!scale) return false;
    clock_.loop = scale->cycleType != PlayMode::Once;
    isPingPong_ = scale->cycleType == PlayMode::PingPong;
    // There and back takes twice the time: 1.5 seconds give 3000 ms.
    SetLength(scale->timeLen * (isPingPong_ ? 2000 : 1000));
    curves_.emplace();
    // Without a length the curves stay empty, and GetMotion gives a scale of 1.
    if (scale->timeLen != 0) curves_ = {scale->xScale, scale->yScale, scale->zScale};
    Recompute();
    return true;
}

bool TrackScale::IsStatic() const {
    if (!curves_) return motion_.IsStill();
    return std::ranges::all_of(*curves_, [](const KeyCurve &curve) { return curve.GetKeyCount() < 2; });
}

void TrackScale::GetMotion(float time, Transform &motion) {
    if (!curves_) {
        motion.scale = start_ + direction_ * motion_.Evaluate(time);
        return;
    }
    // For ping-pong, the value rises to 1 at half time and falls again: a fraction of 0.25 gives
    // 0.5, 0.5 gives 1 and 0.75 gives 0.5.
    const float fraction = GetFraction(time), along = isPingPong_ ? 1 - std::abs(2 * fraction - 1) : fraction;
    // A curve without keys would give 0, but such an axis has to keep its size.
    const auto sample = [&](const KeyCurve &curve) { return curve.GetKeyCount() ? curve.Sample(along) : 1; };
    const auto &[x, y, z] = *curves_;
    motion.scale = {sample(x), sample(y), sample(z)};
    // A matrix with a scale of 0 cannot be inverted.
    if (motion.scale.IsZero()) motion.scale = {kMinScale, kMinScale, kMinScale};
}

// --- Rotation

bool TrackRotate::Init(const TrackParams &params) {
    const auto *turn = std::get_if<TrackRotateParams>(&params);
    if (!turn) return false;
    clock_.loop = turn->loop;
    axis_ = UnitOrAsItIs(turn->axis);
    SetMotion(turn->startAngle * math3d::kRadiansPerDegree, turn->endAngle * math3d::kRadiansPerDegree, turn->timing);
    return true;
}

bool TrackRotate::InitFromEffectData(const SfxTrackData &record) {
    const auto *turn = std::get_if<SfxTrackRotateData>(&record);
    if (!turn) return false;
    if (turn->timeLen == 0) { // ignores the record's axis and angles
        SetMotion(0, 0, {});
        return true;
    }
    return Init(TrackRotateParams{.loop = turn->cycleType != PlayMode::Once,
                                  .axis = turn->axesDir,
                                  .startAngle = turn->startAngle,
                                  .endAngle = turn->endAngle,
                                  .timing = EffectTiming(turn->timeLen, turn->cycleType)});
}

void TrackRotate::GetMotion(float time, Transform &motion) {
    // Without an axis, the rotation stays as it was passed in.
    if (!axis_.IsZero()) motion.SetRotation(Turn(axis_, motion_.Evaluate(time)));
}

// --- Circle

bool TrackCircle::InitFromEffectData(const SfxTrackData &record) {
    const auto *circle = std::get_if<SfxTrackCircleData>(&record);
    if (!circle) return false;
    axis_ = circle->axesDir.IsZero() ? Vector3{0, 1, 0} : circle->axesDir.Normalized();
    baseRotation_.MakeOrient({0, 0, 1}, axis_);
    radius_ = circle->radius;
    clock_.loop = circle->cycleType != PlayMode::Once;
    SetMotion(circle->startAngle * math3d::kRadiansPerDegree, circle->endAngle * math3d::kRadiansPerDegree,
              EffectTiming(circle->timeLen, circle->cycleType));
    return true;
}

void TrackCircle::GetMotion(float time, Transform &motion) {
    Matrix3::Multiply(baseRotation_, Turn(axis_, motion_.Evaluate(time)), motion.rotation);
    motion.UpdateRotationFlag();
    // The minus makes the first row point at the centre: with radius 2 and the row (1, 0, 0), the
    // position is (-2, 0, 0). The radius follows the fraction of the time and the angle follows
    // motion_, so a changing radius gives a spiral.
    motion.position = motion.rotation.GetRow(0) * -radius_.Sample(GetFraction(time));
}

// --- Direction

bool TrackDirection::Init(const TrackParams &) {
    common::LogPrint(kVerbose, " TrackDirection::Init");
    // Only an effect record can set up this track.
    return false;
}

bool TrackDirection::InitFromEffectData(const SfxTrackData &record) {
    const auto *direction = std::get_if<SfxTrackDirectionData>(&record);
    if (!direction) return false;
    if (direction->forward.IsZero()) // MakeDirectionRoll uses Z instead
        common::LogPrint(kVerbose, "track.forward(0, 0, 0) having been rejust to (0, 0, 1), which would occur wrong "
                                   "artifact, check it!");
    rotation_.MakeDirectionRoll(direction->forward, direction->roll);
    SetLength(0);
    Recompute();
    return true;
}

// --- Spline

TrackSpline::TrackSpline() {
    playMode_ = PlayMode::Once;
    clock_.loop = false;
}

bool TrackSpline::InitFromEffectData(const SfxTrackData &record) {
    const auto *spline = std::get_if<SfxTrackSplineData>(&record);
    if (!spline) return false;
    path_ = spline->trans;
    clock_.loop = spline->cycleType != PlayMode::Once;
    SetTiming(spline->timeLen, spline->cycleType);
    return true;
}

void TrackSpline::SetTiming(float seconds, PlayMode mode) {
    // A duration that is not finite would spread to the sampled times.
    seconds_ = std::isfinite(seconds) ? seconds : 0;
    SetMotion(0, 1, EffectTiming(seconds_, mode));
}

void TrackSpline::GetMotion(float time, Transform &motion) {
    // motion_ runs from 0 to 1, while the path has its keys in seconds: at 0.5 of 4 seconds, it is
    // sampled at 2.
    motion.position = path_.Sample(seconds_ * motion_.Evaluate(time));
}

} // namespace kivo::world
