#pragma once

#include "engine/math3d/Vector.h"

#include <vector>

namespace kivo::world {

// Something that shakes a camera while it is in the camera's CameraShakeSet.
class ICameraShake {
public:
    virtual math3d::Vector3 GetShakeOffset() const = 0; // in world space
    virtual float GetFovFactor() const = 0;
    // The largest distance by which it ever moves the camera.
    virtual float GetShakeStrength() const = 0;
    // The camera has removed the shake, or is being destroyed.
    virtual void Stop() = 0;

protected:
    ~ICameraShake() = default;
};

// The combined effect of all shakes of a camera.
struct CameraShakeState {
    math3d::Vector3 offset;
    float fovFactor = 1;
};

// The running shakes of one camera. Does not own them.
class CameraShakeSet {
public:
    // Shake number i has the weight base^-i. If the base is below 0, a camera has only one shake at a time, the
    // strongest.
    static inline float s_attenuationBase = 2;

    ~CameraShakeSet() { StopAllShakes(); }

    // False if only one shake is allowed and the running one is at least as strong.
    bool AddShake(ICameraShake &shake);
    void RemoveShake(ICameraShake &shake);
    void StopAllShakes();

    void AccumulateShakes();
    const CameraShakeState &GetState() const { return state_; }
    // True if the camera's view does not have to be updated.
    bool IsShakeNeutral() const;
    void MarkApplied() { wasShaken_ = IsShaking(); }

private:
    bool IsShaking() const;
    void StopFirst();

    std::vector<ICameraShake *> shakes_;
    CameraShakeState state_;
    bool wasShaken_ = false; // the view still includes a shake
};

} // namespace kivo::world
