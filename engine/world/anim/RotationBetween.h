#pragma once

#include "engine/math3d/Quaternion.h"

#include <cmath>
#include <optional>

namespace kivo::world {

// Returns the shortest rotation from one direction to another. Returns nothing if the sine of their angle is not above
// `minSine`, because parallel directions have no rotation axis.
inline std::optional<math3d::Quaternion> RotationBetween(const math3d::Vector3 &from, const math3d::Vector3 &to,
                                                         float minSine) {
    const math3d::Vector3 a = from.Normalized(), b = to.Normalized(), axis = a.Cross(b);
    const float sine = axis.Length();
    if (!(sine > minSine)) return {};
    return math3d::Quaternion().SetAxisAngle(axis / sine, std::atan2(sine, a.Dot(b)));
}

} // namespace kivo::world
