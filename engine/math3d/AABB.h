#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo {

// An axis-aligned bounding box.
struct AABB {
    math3d::Vector3 max, min;
    math3d::Vector3 half; // half extents
    uint32_t valid = 1;   // 0 if the owner of the box has no bounds

    // Makes the box inside out. After it has been extended by a first point, it contains exactly this point.
    AABB &SetEmpty();
    void SetMinMax(const math3d::Vector3 &low, const math3d::Vector3 &high);
    math3d::Vector3 GetCenter() const { return min + half; }
    // Also true if the boxes only touch.
    bool Intersects(const AABB &other) const;

    // Transforms the eight corners, and sets the box to their bounds.
    void Transform(const math3d::Matrix &matrix);
    // The same, but ignores the translation of the matrix.
    void TransformRotation(const math3d::Matrix &matrix);
};

namespace math3d {
using Bounding = AABB;
}

} // namespace kivo
