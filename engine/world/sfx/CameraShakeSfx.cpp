#include "engine/world/sfx/CameraShakeSfx.h"

#include "engine/math3d/Angles.h"
#include "engine/world/WorldController.h"
#include "engine/world/objects/Camera.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/track/TrackBase.h"
#include "engine/world/track/TrackFactory.h"

namespace kivo::world {

using math3d::Vector3;
using Type = CameraShakeSfxData::Type;
using Space = CameraShakeSfxData::Space;

namespace {

// Sine of an angle in turns. Drops the whole turns first, to stay precise after a long time.
float Sine(double turns) { return std::sin(math3d::kTurn * float(turns - std::trunc(turns))); }

} // namespace

const CameraShakeSfxData &CameraShakeSfx::Record() const { return GetRecord<CameraShakeSfxData>(); }

// Without a node of its own, the effect does not inherit the group's visibility.
bool CameraShakeSfx::IsSeen() const { return IsVisible() && root_->IsVisible(); }

bool CameraShakeSfx::InitFromData(const SfxBaseData &base, int level) {
    if (!SfxBase::InitFromData(base, level) || Record().moveDuration == 0) return false;
    const CameraShakeSfxData &record = Record();
    if (record.shakeType != Type::ZoomOnly) lifeSpan_ = record.moveDuration;

    TrackFactory &tracks = TrackFactory::Instance();
    if (record.shakeType == Type::TrackFile && !record.trackName.empty()) {
        track_ = tracks.LoadTrack(record.trackName.c_str());
        if (track_) track_->Pause(), track_->SetLoop(false);
    } else if (record.shakeType == Type::OwnTrack && record.track) {
        track_ = tracks.CreateFromEffectData(*record.track);
    }
    return true;
}

void CameraShakeSfx::OnStateChanged(SfxState) {
    Stop();
    if (state_ == SfxState::Active || state_ == SfxState::ShuttingDown) Start();
}

void CameraShakeSfx::OnLeaveScene(IScene &scene) {
    Stop();
    SfxBase::OnLeaveScene(scene);
}

void CameraShakeSfx::Start() {
    Camera *camera = isForbidden_ ? nullptr : Camera::Of(GetSceneCamera());
    if (camera && camera->GetShakes().AddShake(*this)) camera_ = camera;
}

void CameraShakeSfx::Stop() {
    fovFactor_ = 1;
    offset_ = {};
    if (camera_) std::exchange(camera_, nullptr)->GetShakes().RemoveShake(*this);
}

float CameraShakeSfx::GetShakeStrength() const {
    const KeyCurve &amplitude = Record().distFrame;
    return std::max(std::abs(amplitude.GetMaxValue() * percent_), std::abs(amplitude.GetMinValue() * percent_));
}

void CameraShakeSfx::AdvanceTime() {
    SfxBase::AdvanceTime();
    if (camera_ && state_ == SfxState::Active) ComputeShake();
}

void CameraShakeSfx::ComputeShake() {
    const CameraShakeSfxData &record = Record();
    if (record.fovScaleFrame.GetKeyCount() > 0) fovFactor_ = record.fovScaleFrame.Sample(LifeFraction());

    offset_ = ComputeOffset();
    const ISpaceNode *frame = record.moveSpace == Space::Camera  ? camera_->GetSpaceNode()
                              : record.moveSpace == Space::Group ? root_->GetSpaceNode()
                                                                 : nullptr;
    if (frame) offset_ = Rotated(offset_, frame->GetWorldRotation());
    // A camera position that is not finite would give a black frame.
    if (!std::isfinite(offset_.Length())) offset_ = {};
    if (!std::isnormal(fovFactor_)) fovFactor_ = 1;
}

Vector3 CameraShakeSfx::ComputeOffset() {
    const CameraShakeSfxData &record = Record();
    if (record.shakeType == Type::ZoomOnly) return {};
    if (record.shakeType == Type::Custom) return customOffset_;
    if (track_) {
        // Stretch a track from a file to the duration of the shake.
        const float msPerSecond =
            record.shakeType == Type::TrackFile ? track_->GetDuration() / record.moveDuration : 1000;
        track_->SetTime(msPerSecond * curTime_);
        return track_->GetTransform().position;
    }
    const float amplitude = record.distFrame.Sample(LifeFraction()) * percent_ * ComputeAttenuation();
    const double turns = curTime_ / record.moveDuration * record.frequency;
    if (record.shakeType == Type::Sine) return record.moveDirection * (amplitude * Sine(turns + 0.25));
    return Vector3{Sine(turns), Sine(1.1 * turns), Sine(0.9 * turns)} * amplitude;
}

float CameraShakeSfx::ComputeAttenuation() const {
    const CameraShakeSfxData &record = Record();
    if (!record.isAttenuated) return 1;
    const WorldController &world = WorldController::Instance();
    const float distance = (GetSpaceNode()->GetWorldPosition() - world.GetShakeRecvPos()).Length();
    const float reach = world.GetShakeWorkDist();
    if (distance > reach) return 0;
    if (record.atteType == 0) return 1 / record.attenuation.Dot({1, distance, distance * distance});
    const KeyCurve &curve = record.customAtteFrame;
    return curve.GetKeyCount() == 0 ? 1 : curve.SampleNormalized(reach > 0 ? distance / reach : 0);
}

} // namespace kivo::world
