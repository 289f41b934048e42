#pragma once

#include "engine/world/space/ISpaceObject.h"

namespace kivo::audio {
class IReverb;
}

namespace kivo::world {

// A reverb around its node. It is at full strength within the inner radius, and fades out until the outer one.
class IAreaReverb : public ISpaceObject {
public:
    // `preset` is a name from a loaded event project.
    virtual bool Load(const char *preset) = 0;
    virtual const char *GetPresetName() const = 0;
    virtual audio::IReverb *GetReverb() const = 0;
    // Clamps the values so that 0 <= inner <= outer.
    virtual void SetRadius(float inner, float outer) = 0;
    virtual void GetRadius(float &inner, float &outer) const = 0;
};

} // namespace kivo::world
