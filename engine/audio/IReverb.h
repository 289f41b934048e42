#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::audio {

// A reverb at a position in the world. It is active from the start. Main thread only. Functions return 0 if they
// succeed.
class IReverb {
public:
    // The reverb has its full strength if the listener is closer than `minDistance`, and none beyond `maxDistance`.
    virtual int Set3DAttributes(const math3d::Vector3 &position, float minDistance, float maxDistance) = 0;
    virtual int SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual void Release() = 0;

protected:
    virtual ~IReverb() = default;
};

} // namespace kivo::audio
