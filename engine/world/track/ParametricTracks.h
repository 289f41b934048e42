#pragma once

#include "engine/world/track/KeyCurve.h"
#include "engine/world/track/TrackBase.h"
#include "engine/world/track/TrackMotion.h"

#include <array>

// Tracks that compute their motion from a few parameters. Until these are set, the tracks do not move.

namespace kivo::world {

struct TrackLineParams;

// Base class of tracks that animate one number.
class MotionTrack : public TrackBase {
public:
    bool IsStatic() const override { return motion_.IsStill(); }

protected:
    // Also sets the clock's length to that of the motion.
    void SetMotion(float start, float end, const MotionTiming &timing);

    TrackMotion motion_;
};

// The number is the distance from the start of a straight line.
class StraightTrack : public MotionTrack {
protected:
    explicit StraightTrack(const math3d::Vector3 &start) : start_(start) {}
    void SetLine(const TrackLineParams &line);

    math3d::Vector3 start_, direction_;
};

class TrackTranslate : public StraightTrack {
public:
    TrackTranslate() : StraightTrack({}) {}
    bool Init(const TrackParams &params) override;

private:
    void GetMotion(float time, Transform &motion) final;
};

// A translation that can face its direction of motion.
class TrackLine final : public TrackTranslate {
public:
    bool Init(const TrackParams &params) override;
    bool InitFromEffectData(const SfxTrackData &record) override;
};

// Animates the scale: linearly, or, for an effect, with a curve for each axis.
class TrackScale final : public StraightTrack {
public:
    TrackScale() : StraightTrack({1, 1, 1}) {}
    bool Init(const TrackParams &params) override;
    bool InitFromEffectData(const SfxTrackData &record) override;
    bool IsStatic() const override;

private:
    void GetMotion(float time, Transform &motion) override;

    std::optional<std::array<KeyCurve, 3>> curves_;
    bool isPingPong_ = false;
};

// Rotates around an axis. Does not move if the axis is zero.
class TrackRotate final : public MotionTrack {
public:
    bool Init(const TrackParams &params) override;
    bool InitFromEffectData(const SfxTrackData &record) override;
    void GetAxis(math3d::Vector3 &out) const override { out = axis_; }

private:
    void GetMotion(float time, Transform &motion) override;

    math3d::Vector3 axis_;
};

// Moves in a circle around an axis through the origin, and rotates with it.
class TrackCircle final : public MotionTrack {
public:
    bool InitFromEffectData(const SfxTrackData &record) override;
    void GetAxis(math3d::Vector3 &out) const override { out = axis_; }

private:
    void GetMotion(float time, Transform &motion) override;

    math3d::Vector3 axis_ = {0, 1, 0};
    math3d::Matrix3 baseRotation_ = Transform::kNoRotation;
    KeyCurve radius_;
};

// A constant rotation that faces a direction.
class TrackDirection final : public TrackBase {
public:
    bool Init(const TrackParams &params) override;
    bool InitFromEffectData(const SfxTrackData &record) override;

private:
    void GetMotion(float, Transform &motion) override { motion.SetRotation(rotation_); }

    math3d::Matrix3 rotation_ = Transform::kNoRotation;
};

// Moves along the keyed positions of an effect.
class TrackSpline final : public MotionTrack {
public:
    TrackSpline();
    bool InitFromEffectData(const SfxTrackData &record) override;
    void SetDuration(float seconds) override { SetTiming(seconds, motion_.GetPlayMode()); }
    void SetPlayMode(PlayMode mode) override { SetTiming(seconds_, playMode_ = mode); }

private:
    void GetMotion(float time, Transform &motion) override;
    void SetTiming(float seconds, PlayMode mode);

    VectorKeyCurve path_;
    float seconds_ = 0;
};

} // namespace kivo::world
