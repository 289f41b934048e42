/*
 * Holds the texture transform of one stage and its animation: two axes, each with its own clock,
 * and a rotation with a third. Changes that affect the matrix at rest call UpdateMatrix after
 * storing the value, those that only matter to the animation go through Change. Both notify the
 * owner. The frame loop calls UpdateClocks, and the renderer's side reads GetMatrix, which does
 * the pending work. Times and positions are in milliseconds.
 */
#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/render/material/IMaterialTexTrans.h"
#include "engine/utils/curves/InterpCurve.h"
#include "engine/utils/curves/PlayClock.h"

#include <limits>

namespace kivo::render {

// Can be loaded on any thread if no other thread uses it. Only UpdateClocks needs the time of the frame.
class MaterialTexTrans final : public IMaterialTexTrans {
public:
    // Is told about changes of settings, but not about the movement in each frame. The destructor
    // is protected, so nobody can delete an owner through this interface.
    class Owner {
    public:
        virtual void OnTexTransChanged() = 0;

    protected:
        ~Owner() = default;
    };

    // Gives the matrix and the flags their values for the default settings, an identity without
    // transform.
    MaterialTexTrans() { UpdateMatrix(); }
    // A copy would take over the owner and the stage too. CopyFrom leaves them out.
    MaterialTexTrans(const MaterialTexTrans &) = delete;

    // Does not notify the owner. The pointer is not owned, so the owner must stay alive as long as
    // it is bound.
    void Bind(Owner *owner, int32_t stage) { owner_ = owner, stage_ = stage; }
    // Also copies the positions of the clocks, and whether they are playing.
    void CopyFrom(const MaterialTexTrans &other);
    // True if both transform and move alike, at whatever position their clocks are.
    bool HasSameMotion(const MaterialTexTrans &other) const;
    // Call once per frame.
    void UpdateClocks();

    bool HasTransform() const override { return hasTransform_; }
    // Asks for speeds, not for running clocks: a stopped texture still counts as animated and
    // keeps its place.
    bool IsAnimated() const override { return u_.speed != 0 || v_.speed != 0 || rotateSpeed_ != 0; }
    const math3d::Matrix &GetMatrix() override;
    TexAddressMode GetUAddressMode() const override { return GetAddressMode(kMirrorU); }
    TexAddressMode GetVAddressMode() const override { return GetAddressMode(kMirrorV); }
    int32_t GetStage() const override { return stage_; }

    void SetUVOffset(float u, float v) override;
    void GetUVOffset(float &u, float &v) const override { u = u_.offset, v = v_.offset; }
    void SetUVScale(float u, float v) override;
    void GetUVScale(float &u, float &v) const override { u = u_.scale, v = v_.scale; }
    void SetRotation(float angle, const math3d::Vector2 &center) override;
    void GetRotation(float &angle, math3d::Vector2 &center) const override { angle = angle_, center = center_; }
    void SetMirrorRepeat(uint8_t bits) override;
    uint8_t GetMirrorRepeat() const override { return mirror_; }

    // The matrix is updated after the speed is set, unlike in Change, because the speed decides
    // whether the transform is animated at all.
    void SetUSpeed(float speed) override { u_.SetSpeed(speed), UpdateMatrix(); }
    void SetVSpeed(float speed) override { v_.SetSpeed(speed), UpdateMatrix(); }
    float GetUSpeed() const override { return u_.speed; }
    float GetVSpeed() const override { return v_.speed; }
    void SetRotateSpeed(float speed) override;
    float GetRotateSpeed() const override { return rotateSpeed_; }
    void SetUVOffsetCurvePath(const char *path) override;
    const char *GetUVOffsetCurvePath() const override { return curvePath_.c_str(); }

    bool PlayU() override { return Change(u_).Play(); }
    bool PlayV() override { return Change(v_).Play(); }
    // The matrix needs no update here. UpdateClocks marks it as stale in every frame while there
    // is a speed.
    void StopU() override { u_.clock.Stop(); }
    void StopV() override { v_.clock.Stop(); }
    bool IsUPlaying() const override { return u_.clock.IsPlaying(); }
    bool IsVPlaying() const override { return v_.clock.IsPlaying(); }
    // Takes effect only when a file is loaded. To start or stop a clock now, use PlayU or StopU.
    void SetUAutoPlay(bool on) override { u_.autoPlay = on; }
    void SetVAutoPlay(bool on) override { v_.autoPlay = on; }
    bool GetUAutoPlay() const override { return u_.autoPlay; }
    bool GetVAutoPlay() const override { return v_.autoPlay; }

    void SetUTime(float time) override { Change(u_).SetTime(time); }
    void SetVTime(float time) override { Change(v_).SetTime(time); }
    float GetUTime() const override { return float(u_.clock.GetLength()); }
    float GetVTime() const override { return float(v_.clock.GetLength()); }
    void SetULoop(bool on) override { Change(u_).SetLoop(on); }
    void SetVLoop(bool on) override { Change(v_).SetLoop(on); }
    bool GetULoop() const override { return u_.clock.loop; }
    bool GetVLoop() const override { return v_.clock.loop; }
    // Refused while the axis loops, has no speed, or `time` lies outside the clock's length.
    bool SetUPosition(float time) override { return Change(u_).SetPosition(time); }
    bool SetVPosition(float time) override { return Change(v_).SetPosition(time); }
    float GetUPosition() const override { return float(u_.clock.GetPosition()); }
    float GetVPosition() const override { return float(v_.clock.GetPosition()); }
    // Call after SetULoop(true), which removes the end offset.
    void SetUEndOffset(float offset) override { Change(u_).endOffset = offset; }
    void SetVEndOffset(float offset) override { Change(v_).endOffset = offset; }
    float GetUEndOffset() const override { return u_.endOffset; }
    float GetVEndOffset() const override { return v_.endOffset; }
    // The offset of the last sampling. UpdateClocks alone does not change it, GetMatrix does.
    float GetCurrentUOffset() const override { return u_.current; }
    float GetCurrentVOffset() const override { return v_.current; }

    // Writes nothing for a transform that has no effect, so Load must treat missing attributes as
    // the defaults.
    bool Save(ISerializer &out) const override;
    // Replaces all settings, but keeps the owner and the stage.
    bool Load(ISerializer &in) override;

private:
    // The values of one axis, U or V.
    struct Axis {
        // No finite offset exceeds it, so the tests for the end need no special case.
        static constexpr float kNoEnd = std::numeric_limits<float>::max();
        // In milliseconds. The constructor gives the clock the same length, so that `rate` fits it
        // from the start.
        static constexpr float kDefaultTime = 100;

        Axis();
        void SetSpeed(float value);
        void SetTime(float time);
        void SetLoop(bool on);
        bool SetPosition(float time);
        bool Play();
        void StartAutoPlay();
        void Advance();
        void Sample(const curve::Curve *curve, float curve::C_Vector4::*component);
        bool HasSameMotion(const Axis &other) const;

        float offset = 0, scale = 1, speed = 0;
        // Its sign is the direction of the movement.
        float rate = 1 / kDefaultTime; // offset per millisecond of the clock
        float endOffset = kNoEnd;
        // Written by Sample only.
        float current = 0;
        bool autoPlay = true;
        utils::PlayClock clock;
    };

    TexAddressMode GetAddressMode(TexMirror axis) const;
    Axis &Change(Axis &axis); // for changes that only affect the animated matrix
    void UpdateMatrix();
    void ComputeMatrix(float u, float v, float angle);
    void LoadUVKeyframes();
    void LoadPlacement(const ISerializer &in);
    void LoadAnimation(const ISerializer &in);

    math3d::Matrix matrix_;
    bool hasTransform_ = false;
    bool isMatrixStale_ = false; // animated, and the clocks have moved
    // Bits of TexMirror, kMirrorU and kMirrorV.
    uint8_t mirror_ = 0;
    int32_t stage_ = 0;
    Axis u_, v_;
    // In radians, and radians per millisecond of rotateClock_.
    float angle_ = 0, rotateSpeed_ = 0;
    math3d::Vector2 center_{0.5f, 0.5f};
    utils::PlayClock rotateClock_;
    // Shared by copies, and therefore never changed after loading.
    std::shared_ptr<const curve::Curve> curve_;
    std::string curvePath_, curveName_;
    // Not owned. Null until Bind.
    Owner *owner_ = nullptr;
};

} // namespace kivo::render
