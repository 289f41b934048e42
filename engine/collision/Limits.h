#pragma once

#include "engine/math3d/Matrix.h"

#include <cstddef>

// What the physics takes. NaN and infinity would spread through every body that touches them, and so would a number
// whose square is infinite.
namespace kivo::collision {

inline constexpr float kLargestNumber = 1e18f;

constexpr bool IsSound(float value) { return value >= -kLargestNumber && value <= kLargestNumber; }
constexpr bool IsSound(const math3d::Vector3 &v) { return IsSound(v.x) && IsSound(v.y) && IsSound(v.z); }

template <size_t size>
constexpr bool IsSound(const float (&rows)[size][size]) {
    for (const auto &row : rows)
        for (const float value : row)
            if (!IsSound(value)) return false;
    return true;
}
constexpr bool IsSound(const math3d::Matrix3 &matrix) { return IsSound(matrix.m); }
constexpr bool IsSound(const math3d::Matrix &matrix) { return IsSound(matrix.m); }

constexpr bool AreSound(const auto &...values) { return (IsSound(values) && ...); }

} // namespace kivo::collision
