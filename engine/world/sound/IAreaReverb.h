#pragma once

#include "engine/world/space/ISpaceObject.h"

namespace kivo::audio {
class IReverb;
}

namespace kivo::world {

// A reverb around its node: whole within the inner radius, and gone beyond the outer one.
class IAreaReverb : public ISpaceObject {
public:
    // By the name that a loaded event project gives it.
    virtual bool Load(const char *preset) = 0;
    virtual const char *GetPresetName() const = 0;
    virtual audio::IReverb *GetReverb() const = 0;
    // Cut so that 0 <= inner <= outer.
    virtual void SetRadius(float inner, float outer) = 0;
    virtual void GetRadius(float &inner, float &outer) const = 0;
};

} // namespace kivo::world
