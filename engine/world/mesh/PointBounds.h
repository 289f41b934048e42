#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/BoxSphere.h"
#include "engine/world/space/Transform.h"

#include <algorithm>
#include <cfloat>
#include <span>

namespace kivo::world {

inline AABB ToBox(const math3d::BoxSphere &bounds) {
    return {bounds.center + bounds.half, bounds.center - bounds.half, bounds.half};
}

// Computes the box around points. Ignores coordinates that are NaN.
struct PointBounds {
    math3d::Vector3 min = {FLT_MAX, FLT_MAX, FLT_MAX}, max = -min;

    PointBounds() = default;
    explicit PointBounds(std::span<const math3d::Vector3> points) {
        for (const math3d::Vector3 &point : points) Add(point);
    }

    void Add(const math3d::Vector3 &point) { min = Min(min, point), max = Max(max, point); }
    void Add(const math3d::BoxSphere &bounds) { Add(bounds.center - bounds.half), Add(bounds.center + bounds.half); }
    bool IsEmpty() const { return min.x > max.x || min.y > max.y || min.z > max.z; }

    // Both return zeros if no point was added. The radius is the largest half extent.
    AABB ToBox() const { return IsEmpty() ? AABB() : AABB{max, min, (max - min) * 0.5f}; }
    math3d::BoxSphere ToBoxSphere() const {
        const AABB box = ToBox();
        return {box.GetCenter(), box.half, std::max({box.half.x, box.half.y, box.half.z})};
    }
};

} // namespace kivo::world
