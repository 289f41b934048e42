/*
 * Computes the texture matrix of one stage from offset, scale, rotation and mirroring, either
 * fixed or moved by clocks. Setters store a value and go through UpdateMatrix, which computes the
 * matrix at rest and tells the owner. For an animated transform, UpdateClocks moves the clocks and
 * marks the matrix as stale, and GetMatrix samples both axes and computes it when it is next asked
 * for. An offset curve, if one is loaded, takes the place of the constant rate of both axes.
 */
#include "engine/render/material/MaterialTexTrans.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/utils/xml/TextXmlTree.h"

#include <cmath>

namespace kivo::render {
namespace {

constexpr float kFullTurn = 6.28f; // as in files

// Removes whole periods from an offset that exceeds the period. A period of 0 changes nothing.
float Wrap(float offset, float period) {
    // The negated comparison also lets a NaN offset through unchanged.
    if (period == 0 || !(std::abs(offset) > std::abs(period))) return offset;
    const float rest = std::fmod(offset, period);
    // An offset of 2.5 with period 1 gives 0.5, and -2.5 gives -0.5. An exact multiple gives a
    // whole period instead of 0: 3 becomes 1, so a movement that ends on a full period does not
    // jump back to its start.
    return rest != 0 ? rest : std::copysign(period, offset);
}

} // namespace

// One axis.

MaterialTexTrans::Axis::Axis() {
    clock.SetLength(kDefaultTime);
    clock.Stop();
}

void MaterialTexTrans::Axis::SetSpeed(float value) {
    speed = value;
    // Only the sign of the speed goes into the rate, its size drives the clock in Advance. With a
    // length of 100 and a speed of -2, the rate is -0.01 and the clock runs at 2.
    if (speed != 0) rate = std::copysign(1 / float(clock.GetLength()), speed);
}

void MaterialTexTrans::Axis::SetTime(float time) {
    if (!(time > 1e-4f) || !std::isfinite(time)) return; // invalid for a clock
    clock.SetLength(time);
    // One clock length moves the texture by 1, so a time of 2000 gives 0.0005 per millisecond.
    rate = (speed >= 0 ? 1 : -1) / time;
}

void MaterialTexTrans::Axis::SetLoop(bool on) {
    clock.loop = on;
    // A loop has no end, so set an end offset after switching the loop on, or it is lost.
    if (on) endOffset = kNoEnd;
}

bool MaterialTexTrans::Axis::SetPosition(float time) {
    // Both ends of the range are valid. NaN fails the comparison and is refused as well.
    if (clock.loop || speed == 0 || !(time >= 0 && time <= clock.GetLength())) return false;
    clock.SetPosition(time);
    return true;
}

bool MaterialTexTrans::Axis::Play() {
    // Playing while already playing starts over.
    if (clock.IsPlaying()) clock.SetPosition(0);
    clock.Play();
    return true;
}

void MaterialTexTrans::Axis::StartAutoPlay() {
    clock.Stop();
    if (autoPlay) clock.Play();
}

// Set the speed in every frame, because the clock limits it by the length of the current frame. Otherwise it would keep
// the limit of the long frame in which the material was loaded.
void MaterialTexTrans::Axis::Advance() {
    if (speed == 0) return;
    // The clock gets no direction. That is in the sign of `rate`.
    clock.SetSpeed(std::abs(speed));
    clock.Update();
}

bool MaterialTexTrans::Axis::HasSameMotion(const Axis &other) const {
    const auto key = [](const Axis &axis) {
        // The length of the clock is compared through `rate`, which is derived from it. The
        // position and `current` are left out, because they differ between equal motions that
        // started at different times.
        return std::tuple(axis.offset, axis.scale, axis.speed, axis.rate, axis.endOffset, axis.clock.loop,
                          axis.clock.IsPlaying());
    };
    return key(*this) == key(other);
}

void MaterialTexTrans::Axis::Sample(const curve::Curve *curve, float curve::C_Vector4::*component) {
    const auto position = float(clock.GetPosition());
    if (curve) {
        curve::C_Vector4 value{};
        // The clock counts milliseconds, the curve seconds.
        curve->Evaluate(position / 1000, value);
        current = Wrap(offset + value.*component, endOffset);
    } else {
        current = position * rate + offset;
        // Stops at the end offset: with an end of 0.5, a computed 0.7 becomes 0.5. Only the
        // magnitudes are compared.
        if (std::abs(current) > std::abs(endOffset)) current = endOffset;
    }
}

// The matrix.

const math3d::Matrix &MaterialTexTrans::GetMatrix() {
    if (isMatrixStale_) {
        u_.Sample(curve_.get(), &curve::C_Vector4::x);
        v_.Sample(curve_.get(), &curve::C_Vector4::y);
        // A rotation speed of 0 leaves just the fixed angle.
        ComputeMatrix(u_.current, v_.current, float(rotateClock_.GetPosition()) * rotateSpeed_ + angle_);
        isMatrixStale_ = false;
    }
    return matrix_;
}

// Applies the offset, rotates and scales around the center, and mirrors. Row 2 contains the translation.
void MaterialTexTrans::ComputeMatrix(float u, float v, float angle) {
    const float sine = std::sin(angle), cosine = std::cos(angle);
    // The U offset is subtracted and the V offset added. With offsets of 0.25, the center at 0.5,
    // no rotation and scales of 1, the translation is -0.75 + 0.5 = -0.25 in U and -0.25 + 0.5 =
    // 0.25 in V.
    const float x = -(u + center_.x), y = v - center_.y;
    matrix_.SetIdentity();
    auto &m = matrix_.m;
    m[0][0] = u_.scale * cosine, m[0][1] = -v_.scale * sine;
    m[1][0] = u_.scale * sine, m[1][1] = v_.scale * cosine;
    m[2][0] = x * m[0][0] + y * m[1][0] + center_.x;
    m[2][1] = x * m[0][1] + y * m[1][1] + center_.y;
    for (int row = 0; row < 3; ++row) {
        if (mirror_ & kMirrorU) m[row][0] *= 2;
        // Column 2 is 1 in the translation row and 0 in the other two, so V becomes 2v + 1.
        if (mirror_ & kMirrorV) m[row][1] = 2 * m[row][1] + m[row][2];
    }
}

void MaterialTexTrans::UpdateMatrix() {
    isMatrixStale_ = IsAnimated();
    // The center is not tested, because it has no effect without rotation and scale.
    hasTransform_ = IsAnimated() || angle_ != 0 || mirror_ != 0 || u_.offset != 0 || v_.offset != 0 || u_.scale != 1 ||
                    v_.scale != 1;
    if (hasTransform_)
        ComputeMatrix(u_.offset, v_.offset, angle_);
    else
        matrix_.SetIdentity();
    if (owner_) owner_->OnTexTransChanged();
}

MaterialTexTrans::Axis &MaterialTexTrans::Change(Axis &axis) {
    // The caller changes the axis only after this. That is enough, because the matrix at rest does
    // not depend on these values, and the animated one is computed later, in GetMatrix.
    UpdateMatrix();
    return axis;
}

TexAddressMode MaterialTexTrans::GetAddressMode(TexMirror axis) const {
    return mirror_ & axis && !IsAnimated() ? TexAddressMode::Mirror : TexAddressMode::Wrap;
}

bool MaterialTexTrans::HasSameMotion(const MaterialTexTrans &other) const {
    const auto key = [](const MaterialTexTrans &each) {
        return std::tie(each.mirror_, each.angle_, each.rotateSpeed_, each.center_, each.curvePath_);
    };
    return key(*this) == key(other) && u_.HasSameMotion(other.u_) && v_.HasSameMotion(other.v_);
}

void MaterialTexTrans::UpdateClocks() {
    if (!IsAnimated()) return;
    u_.Advance();
    v_.Advance();
    if (rotateSpeed_ != 0) rotateClock_.Update();
    isMatrixStale_ = true;
}

// Changes.

void MaterialTexTrans::SetUVOffset(float u, float v) {
    u_.offset = u, v_.offset = v;
    UpdateMatrix();
}

void MaterialTexTrans::SetUVScale(float u, float v) {
    u_.scale = u, v_.scale = v;
    UpdateMatrix();
}

void MaterialTexTrans::SetRotation(float angle, const math3d::Vector2 &center) {
    angle_ = angle, center_ = center;
    UpdateMatrix();
}

void MaterialTexTrans::SetMirrorRepeat(uint8_t bits) {
    mirror_ = bits;
    UpdateMatrix();
}

void MaterialTexTrans::SetRotateSpeed(float speed) {
    rotateSpeed_ = speed;
    // The clock covers one turn: a speed of 0.00628 gives a length of 1000. The length must be
    // positive, while the sign stays in rotateSpeed_ and turns the other way.
    if (speed != 0) rotateClock_.SetLength(std::abs(kFullTurn / speed));
    UpdateMatrix();
}

void MaterialTexTrans::SetUVOffsetCurvePath(const char *path) {
    curvePath_ = path ? path : "";
    curveName_.clear();
    LoadUVKeyframes();
    if (curve_) curveName_ = curve_->name;
    if (curve_ && !curve_->keys.empty()) {
        // Keys from 0 to 2.5 seconds give clocks of 2500 milliseconds. A single key gives 0, which
        // SetTime ignores.
        const float length = (curve_->keys.back().time - curve_->keys.front().time) * 1000;
        u_.SetTime(length);
        v_.SetTime(length);
    }
    UpdateMatrix();
}

void MaterialTexTrans::LoadUVKeyframes() {
    if (curvePath_.empty()) return;
    const game::FilePtr file = common::g_interfaces.resFileSystem->Open(curvePath_);
    utils::TextXmlTree document;
    if (!file || !document.ParseText({file->GetData(), file->GetSize()})) {
        common::DumpTraceLog();
        return common::LogError("UV animation keyframe file(%s) open failed.", curvePath_.c_str());
    }
    auto found = std::make_shared<curve::Curve>();
    // Without a matching curve the axes move at their constant rate.
    curve_ = curve::FindCurve(document, curveName_.c_str(), *found) ? found : nullptr;
}

void MaterialTexTrans::CopyFrom(const MaterialTexTrans &other) {
    mirror_ = other.mirror_;
    u_ = other.u_, v_ = other.v_;
    angle_ = other.angle_, rotateSpeed_ = other.rotateSpeed_, center_ = other.center_;
    rotateClock_ = other.rotateClock_;
    curve_ = other.curve_, curvePath_ = other.curvePath_, curveName_ = other.curveName_;
    // The owner and the stage are not copied, since they belong to the place of this object. The
    // matrix and its flags are derived again.
    UpdateMatrix();
}

} // namespace kivo::render
