#pragma once

#include "engine/physics2d/IPhyScene2D.h"

namespace kivo::physics2d {

// Creates the scenes and objects of the 2D physics. Each lives until its Release. Published as "physics2d_1_3".
class IColSys2D {
public:
    virtual IPhyScene2D *CreateScene() = 0;
    // Circles and boxes are centered on the body's origin. All three return null if the shape has no area, or is out of
    // range.
    virtual IPhyObject2D *CreateCircle(float radius) = 0;
    virtual IPhyObject2D *CreateBox(const Vector2 &halfSize) = 0;
    // Uses the convex hull of the points.
    virtual IPhyObject2D *CreatePolygon(std::span<const Vector2> points) = 0;

protected:
    ~IColSys2D() = default;
};

// Lives until the process ends.
IColSys2D &GetSystem();

} // namespace kivo::physics2d
