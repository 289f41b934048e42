#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/Line.h"

namespace kivo::collision {

// Solid triangles that are stored by their owner, which also uses them for other purposes and has a way to search them.
// The collision system keeps no copy, and calls Visit for the triangles that it needs. The triangles must never change,
// and Visit must be thread-safe.
class IColSurface {
public:
    // A box that moves along a line, or stands still. It extends from `low` to `high` around a point that moves along
    // `path`.
    struct Sweep {
        math3d::Line3 path;
        math3d::Vector3 low, high;
        const float *end; // ignore what is beyond this fraction of `path`. OnTriangle may reduce it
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
    // Calls `visitor` for each triangle whose bounding box touches the sweep.
    virtual void Visit(const Sweep &sweep, IVisitor &visitor) const = 0;
};

} // namespace kivo::collision
