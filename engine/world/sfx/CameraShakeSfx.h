#pragma once

#include "engine/world/objects/CameraShakeSet.h"
#include "engine/world/sfx/ControlSfxBase.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

class Camera;
class CameraShakeSfxData;

// Shakes and zooms the camera that was active in its scene when the effect started. Has a scene node only if the record
// makes the shake fade with distance.
class CameraShakeSfx final : public ControlSfxBase, private ICameraShake {
public:
    CameraShakeSfx() : ControlSfxBase(SfxType::CameraShake) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void OnLeaveScene(IScene &scene) override;
    void SetShakePercent(float share) override { percent_ = share; }
    void SetCustomShakeOffset(const math3d::Vector3 &offset) override { customOffset_ = offset; }
    void SetControlFlag(bool forbidsShakes) override { isForbidden_ = forbidsShakes; }

private:
    ~CameraShakeSfx() override { Stop(); }
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;

    // A hidden effect is not updated, so its last offset would stay on the camera: report no shake instead.
    math3d::Vector3 GetShakeOffset() const override { return IsSeen() ? offset_ : math3d::Vector3(); }
    float GetFovFactor() const override { return IsSeen() ? fovFactor_ : 1; }
    float GetShakeStrength() const override;
    void Stop() override;

    const CameraShakeSfxData &Record() const;
    bool IsSeen() const;
    void Start();
    void ComputeShake();
    math3d::Vector3 ComputeOffset();
    float ComputeAttenuation() const;

    Camera *camera_ = nullptr; // null unless it lists this shake
    TrackPtr track_;
    bool isForbidden_ = false;
    float percent_ = 1;
    math3d::Vector3 customOffset_;
    float fovFactor_ = 1;
    math3d::Vector3 offset_;
};

} // namespace kivo::world
