#pragma once

#include "engine/math3d/Vector.h"

#include <gmock/gmock.h>

namespace kivo::math3d {

inline void PrintTo(const Vector3 &v, std::ostream *out) { *out << '(' << v.x << ", " << v.y << ", " << v.z << ')'; }

} // namespace kivo::math3d

namespace kivo::tests {

inline auto IsNear(const math3d::Vector3 &expected, float tolerance = 1e-3f) {
    return testing::AllOf(testing::Field("x", &math3d::Vector3::x, testing::FloatNear(expected.x, tolerance)),
                          testing::Field("y", &math3d::Vector3::y, testing::FloatNear(expected.y, tolerance)),
                          testing::Field("z", &math3d::Vector3::z, testing::FloatNear(expected.z, tolerance)));
}

} // namespace kivo::tests
