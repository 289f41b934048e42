#pragma once

#include "engine/math3d/Vector.h"

// Functions that process each component of a vector.

namespace kivo::math3d {

constexpr Vector3 Scaled(const Vector3 &v, const Vector3 &scale) {
    return {v.x * scale.x, v.y * scale.y, v.z * scale.z};
}

// The inverse of Scaled. If a component of `scale` is 0, that component of `v` does not change.
constexpr Vector3 Unscaled(const Vector3 &v, const Vector3 &scale) {
    const auto divide = [](float value, float divisor) { return divisor != 0 ? value / divisor : value; };
    return {divide(v.x, scale.x), divide(v.y, scale.y), divide(v.z, scale.z)};
}

// If a component of b is NaN, Min and Max return that of a.
constexpr Vector3 Min(const Vector3 &a, const Vector3 &b) {
    return {b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y, b.z < a.z ? b.z : a.z};
}
constexpr Vector3 Max(const Vector3 &a, const Vector3 &b) {
    return {a.x < b.x ? b.x : a.x, a.y < b.y ? b.y : a.y, a.z < b.z ? b.z : a.z};
}
constexpr Vector2 Min(const Vector2 &a, const Vector2 &b) { return {b.x < a.x ? b.x : a.x, b.y < a.y ? b.y : a.y}; }
constexpr Vector2 Max(const Vector2 &a, const Vector2 &b) { return {a.x < b.x ? b.x : a.x, a.y < b.y ? b.y : a.y}; }

inline Vector3 Abs(const Vector3 &v) { return {__builtin_fabsf(v.x), __builtin_fabsf(v.y), __builtin_fabsf(v.z)}; }

} // namespace kivo::math3d
