#include "engine/world/sfx/SpriteFx.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/SpriteRate.h"
#include "engine/world/sfx/data/SpriteFxData.h"
#include "engine/world/space/Transform.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

using math3d::Color32;
using math3d::Matrix3;
using math3d::Vector3;

namespace {

constexpr SfxBatchRule kRule = {.isDivisible = true};
constexpr uint32_t kUpright = 1; // among the direction types; higher ones face a given direction
constexpr float kNoLifeSpan = 0.01f;

float GetAngleAbout(const Vector3 &axis, const Matrix3 &rotation) {
    const auto &m = rotation.m;
    const Vector3 twiceSine = {m[1][2] - m[2][1], m[2][0] - m[0][2], m[0][1] - m[1][0]};
    return std::atan2(twiceSine.Dot(axis.Normalized()), m[0][0] + m[1][1] + m[2][2] - 1);
}

bool IsScaledBelowZero(const ITrack *track) {
    const Vector3 scale = track ? track->GetTransform().scale : Vector3{};
    return scale.x < 0 || scale.y < 0 || scale.z < 0;
}

} // namespace

bool SpriteFx::InitFromData(const SfxBaseData &base, int level) {
    if (!GeometrySfxBase::InitFromData(base, level)) return false;
    const auto &record = GetRecord<SpriteFxData>();
    if (record.randomOrigRotate) startRotation_ = root_->GetRandom().NextFloat(0, 1) * math3d::kPi;
    fader_.emplace(record.smoothStartFrame, record.smoothStopFrame);
    fader_->SetTimes(record.smoothStartTime, record.smoothStopTime, lifeSpan_, isEndless_);
    if (!record.texture) {
        common::LogError("Sprite's texture load failed");
        return false;
    }
    const render::ITexture &texture = *record.texture;
    // It ends just before its sheet would begin again.
    if (lifeSpan_ < kNoLifeSpan) lifeSpan_ = std::max(0.f, (std::trunc(texture.GetFrameTimeLength()) - 10) / 1000);
    phase_ = record.randomStartSpr ? root_->GetRandom().NextFloat(0, 1)
                                   : GetStartPhase(texture, record.sprStartIdx, record.sprWorkMode != 0);
    if (record.isSprBlend) CheckSpriteRate(record.sprWorkMode != 0, texture, lifeSpan_, record.sprSpeedRate, *this);
    if (const auto [width, height] = texture.GetSize(); width > 0) heightRatio_ = float(height) / float(width);
    if (record.textureRatio > 0) heightRatio_ = record.textureRatio;
    // Effects cannot read the scene's depth, so a decal is a flat sprite just above the ground.
    if (record.isDecal) roundRadius_ = 1;

    writer_.Init(record, record.outline, record.isSprBlend);
    DescribeRenderItem({kRule, writer_.GetShape(), record.isSprBlend});
    if (GetShape().layout == SfxLayout::Fade) writer_.FindFadeParams(GetParams());

    const float reach = std::abs(record.radius) * std::hypot(heightRatio_, 1.f);
    SetBounds(CubeAround({}, reach));
    return true;
}

// --- Life cycle

void SpriteFx::OnStateChanged(SfxState) {
    if (!fader_) return;
    if (state_ == SfxState::Active) fader_->SetStartTime(curTime_);
    fader_->SetShutdownTime(state_ == SfxState::ShuttingDown ? curTime_ : 0);
}

bool SpriteFx::CanFinish() const {
    return GetRecord<SpriteFxData>().smoothStopTime == 0 || fader_->IsFadeOutOver(curTime_);
}

// --- Appearance

float SpriteFx::GetAngle() const {
    const auto &record = GetRecord<SpriteFxData>();
    const ITrack *track = GetSpaceNode()->GetTrack();
    const auto *turning = track && record.track ? std::get_if<SfxTrackRotateData>(record.track.get()) : nullptr;
    const float turned = turning ? GetAngleAbout(turning->axesDir, track->GetTransform().rotation) : 0;
    return record.textureClockRotate + turned + startRotation_;
}

// The first row points to the picture's right, the second to its top.
Matrix3 SpriteFx::GetOrientation(const math3d::Matrix &cameraWorld) const {
    const auto &record = GetRecord<SpriteFxData>();
    const float angle = GetAngle();
    Matrix3 axes;
    if (record.isDecal || record.dirType > kUpright) {
        axes.MakeDirectionRoll(record.isDecal ? Vector3{0, 1, 0} : record.direction, record.directionRotate + angle);
        axes.PostMultiply(GetSpaceNode()->GetWorldRotation());
        return axes;
    }
    const float side = IsScaledBelowZero(GetSpaceNode()->GetTrack()) ? -1 : 1;
    const Vector3 right = cameraWorld.GetRow(0).Normalized() * side, up = cameraWorld.GetRow(1).Normalized();
    const float sine = std::sin(angle), cosine = std::cos(angle);
    axes.SetRow(0, right * cosine - up * sine);
    axes.SetRow(1, up * cosine + right * sine);
    if (record.dirType == kUpright) axes.m[1][0] = axes.m[1][2] = 0;
    return axes;
}

Color32 SpriteFx::GetColor() const {
    const Color32 color = WithAlphaTimes(GetRecord<SpriteFxData>().colorFrame.Sample(LifeFraction()), alphaPercent_);
    const std::optional<Color32> fade = fader_->GetColor(curTime_, state_, isEndless_);
    return fade ? math3d::MultiplyColors(color, *fade) : color;
}

float SpriteFx::GetSheetTime() const {
    const auto &record = GetRecord<SpriteFxData>();
    const float length = record.texture->GetFrameTimeLength();
    const double fraction = LifeFraction() - (LifeFraction() >= 1 ? math3d::kTolerance : 0);
    const double played = record.sprWorkMode != 0 ? curTime_ * 1000 * record.sprSpeedRate : length * fraction;
    return WithinSheet(length * phase_ + played);
}

SheetFrame SpriteFx::GetFrame() const {
    const auto &record = GetRecord<SpriteFxData>();
    return record.HasSheet() ? SheetFrame::At(*record.texture, GetSheetTime(), record.isSprBlend) : SheetFrame();
}

void SpriteFx::UpdateGeometry(const math3d::Matrix &, const math3d::Matrix &cameraWorld) {
    if (state_ == SfxState::Shutdown) return;
    const auto &record = GetRecord<SpriteFxData>();
    const Transform &placement = GetSpaceNode()->GetWorldTransform();
    const Matrix3 axes = GetOrientation(cameraWorld);
    color_ = GetColor();
    quad_ = {.center = ToFloat4(placement.position),
             .right = ToFloat4(axes.GetRow(0)) * (record.radius * placement.scale.x * (record.textureFlip ? -1 : 1)),
             .up = ToFloat4(axes.GetRow(1)) * (record.radius * placement.scale.y * heightRatio_),
             .color = ToVertexColor(color_),
             .frame = GetFrame()};
}

// --- Drawing

float SpriteFx::GetSortDistance(const Vector3 &eye) const {
    return IsOrderIndependent() ? 0 : SfxBase::GetSortDistance(eye);
}

bool SpriteFx::CanMergeRender() const {
    return GeometrySfxBase::CanMergeRender() && GetShape().layout != SfxLayout::Fade &&
           GetRecord<SpriteFxData>().effectColorName.empty();
}

void SpriteFx::Draw(render::ISceneContext &context) {
    SetEffectColor(color_);
    if (GetShape().layout == SfxLayout::Fade) writer_.SampleFadeParams(GetParams(), nullptr, 0);
    Submit(context, 1);
}

uint32_t SpriteFx::FillVertices(std::span<std::byte> out, uint32_t) {
    writer_.Write(quad_, out.data());
    return 1;
}

} // namespace kivo::world
