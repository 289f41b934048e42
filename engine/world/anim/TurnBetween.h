#pragma once

#include "engine/math3d/Quaternion.h"

#include <cmath>
#include <optional>

namespace kivo::world {

// The shortest turn of one direction onto another. Nothing when the sine of their angle is no more than `leastSine`,
// for parallel ones have no axis.
inline std::optional<math3d::Quaternion> TurnBetween(const math3d::Vector3 &from, const math3d::Vector3 &to,
                                                     float leastSine) {
    const math3d::Vector3 a = from.Normalized(), b = to.Normalized(), axis = a.Cross(b);
    const float sine = axis.Length();
    if (!(sine > leastSine)) return {};
    return math3d::Quaternion().SetAxisAngle(axis / sine, std::atan2(sine, a.Dot(b)));
}

} // namespace kivo::world
