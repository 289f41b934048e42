#pragma once

#include "engine/math3d/Matrix.h"

#include <cstddef>

// The range of numbers that the physics accepts. NaN and infinity would spread to every body in contact, and so would a
// number whose square is infinite.
namespace kivo::collision {

inline constexpr float kMaxNumber = 1e18f;

constexpr bool IsWithinLimits(float value) { return value >= -kMaxNumber && value <= kMaxNumber; }
constexpr bool IsWithinLimits(const math3d::Vector3 &v) {
    return IsWithinLimits(v.x) && IsWithinLimits(v.y) && IsWithinLimits(v.z);
}

template <size_t size>
constexpr bool IsWithinLimits(const float (&rows)[size][size]) {
    for (const auto &row : rows)
        for (const float value : row)
            if (!IsWithinLimits(value)) return false;
    return true;
}
constexpr bool IsWithinLimits(const math3d::Matrix3 &matrix) { return IsWithinLimits(matrix.m); }
constexpr bool IsWithinLimits(const math3d::Matrix &matrix) { return IsWithinLimits(matrix.m); }

constexpr bool AreWithinLimits(const auto &...values) { return (IsWithinLimits(values) && ...); }

} // namespace kivo::collision
