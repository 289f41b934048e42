#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo {

// An axis-aligned box.
struct AABB {
    math3d::Vector3 max, min;
    math3d::Vector3 half; // half extents
    uint32_t valid = 1;   // 0: whoever owns the box has no bounds

    // Inside out, so that growing it by the first point gives that point.
    AABB &SetEmpty();
    void SetMinMax(const math3d::Vector3 &low, const math3d::Vector3 &high);
    math3d::Vector3 GetCenter() const { return min + half; }
    // Boxes that touch intersect.
    bool Intersects(const AABB &other) const;

    // Becomes the box around its eight transformed corners.
    void Transform(const math3d::Matrix &matrix);
    // The same without the matrix's translation.
    void TransformRotation(const math3d::Matrix &matrix);
};

namespace math3d {
using Bounding = AABB;
}

} // namespace kivo
