#pragma once

#include "engine/math3d/Vector.h"

#include <vector>

namespace kivo::world {

// What shakes a camera, for as long as the camera lists it.
class ICameraShake {
public:
    virtual math3d::Vector3 GetShakeOffset() const = 0; // in the world
    virtual float GetFovFactor() const = 0;
    // The farthest it will ever move the camera.
    virtual float GetShakeStrength() const = 0;
    // The camera has dropped it, or is gone.
    virtual void Stop() = 0;

protected:
    ~ICameraShake() = default;
};

// What all shakes of a camera come to.
struct CameraShakeState {
    math3d::Vector3 offset;
    float fovFactor = 1;
};

// The shakes that run on one camera, borrowed.
class CameraShakeSet {
public:
    // Shake i weighs base^-i. With a base below 0 a camera has one shake at a time, the strongest.
    static inline float s_attenuationBase = 2;

    ~CameraShakeSet() { StopAllShakes(); }

    // False when it yields to a stronger one.
    bool AddShake(ICameraShake &shake);
    void RemoveShake(ICameraShake &shake);
    void StopAllShakes();

    void AccumulateShakes();
    const CameraShakeState &GetState() const { return state_; }
    // True when the camera's view needs no new look at the state.
    bool IsShakeNeutral() const;
    void MarkApplied() { wasShaken_ = IsShaking(); }

private:
    bool IsShaking() const;
    void StopFirst();

    std::vector<ICameraShake *> shakes_;
    CameraShakeState state_;
    bool wasShaken_ = false; // the view has yet to be put back
};

} // namespace kivo::world
