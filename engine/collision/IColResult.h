#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::collision {

class IColObject;

// The answer to a scene's latest query: copy what you need before the next.
class IColResult {
public:
    virtual bool IsHit() const = 0;
    // These four are of the closest hit of a ray or a sweep.
    virtual const math3d::Vector3 &GetPoint() const = 0;
    virtual const math3d::Vector3 &GetNormal() const = 0;
    virtual float GetFraction() const = 0; // of the way from start to end
    virtual uint32_t GetColor() const = 0; // of a mesh's triangle; else 0

    virtual unsigned GetObjectCount() const = 0;
    // Borrowed; null for an index that there is not.
    virtual IColObject *GetObject(unsigned index) const = 0;

protected:
    ~IColResult() = default;
};

} // namespace kivo::collision
