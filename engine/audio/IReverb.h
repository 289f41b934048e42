#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::audio {

// A reverb with a place in the world; active from the start. Main thread only. Results are 0 for success.
class IReverb {
public:
    // It acts fully while the listener is within minDistance, and fades out towards maxDistance.
    virtual int Set3DAttributes(const math3d::Vector3 &position, float minDistance, float maxDistance) = 0;
    virtual int SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual void Release() = 0;

protected:
    virtual ~IReverb() = default;
};

} // namespace kivo::audio
