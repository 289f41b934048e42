#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::collision {

class IColObject;

// The result of a scene's latest query. The next query overwrites it, so copy what you need.
class IColResult {
public:
    virtual bool IsHit() const = 0;
    // The next four describe the closest hit of HitByRay or SweepTest.
    virtual const math3d::Vector3 &GetPoint() const = 0;
    virtual const math3d::Vector3 &GetNormal() const = 0;
    virtual float GetFraction() const = 0; // from 0 at the start to 1 at the end
    virtual uint32_t GetColor() const = 0; // of the triangle that was hit; 0 if the object is not a mesh

    virtual unsigned GetObjectCount() const = 0;
    // Does not add a reference. Returns null if `index` is out of range.
    virtual IColObject *GetObject(unsigned index) const = 0;

protected:
    ~IColResult() = default;
};

} // namespace kivo::collision
