#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/Line.h"

namespace kivo::collision {

// Solid triangles that their owner keeps for other purposes, too, and finds by means of his own: collision holds none
// of them, and asks for those that it needs. They never change, and any thread may ask.
class IColSurface {
public:
    // A box on its way, or at rest: it reaches from `low` to `high` around a point that travels.
    struct Sweep {
        math3d::Line3 way;
        math3d::Vector3 low, high;
        const float *end; // which fraction of the way still counts. It may shrink from triangle to triangle
    };

    class IVisitor {
    public:
        // Clockwise as seen from outside.
        virtual void OnTriangle(int index, const math3d::Vector3 (&corners)[3]) = 0;

    protected:
        ~IVisitor() = default;
    };

    virtual ~IColSurface() = default;
    virtual AABB GetBounds() const = 0;
    // The triangles whose own boxes it meets.
    virtual void Visit(const Sweep &sweep, IVisitor &visitor) const = 0;
};

} // namespace kivo::collision
