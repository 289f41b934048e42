#pragma once

#include "engine/math3d/AABB.h"
#include "engine/math3d/Components.h"

// Functions that create boxes from points and from other boxes.

namespace kivo {

inline AABB BoxBetween(const math3d::Vector3 &low, const math3d::Vector3 &high) {
    AABB box;
    box.SetMinMax(low, high);
    return box;
}

inline AABB CubeAround(const math3d::Vector3 &center, float reach) {
    const math3d::Vector3 half = {reach, reach, reach};
    return BoxBetween(center - half, center + half);
}

// Extends the box by `margin` on each side.
inline AABB Grown(const AABB &box, const math3d::Vector3 &margin) {
    return BoxBetween(box.min - margin, box.max + margin);
}

inline AABB Moved(AABB box, const math3d::Vector3 &offset) {
    box.min += offset, box.max += offset;
    return box;
}

// Returns the bounds of both boxes. Valid if the first one is.
inline AABB Joined(AABB box, const AABB &other) {
    box.SetMinMax(Min(box.min, other.min), Max(box.max, other.max));
    return box;
}

} // namespace kivo
