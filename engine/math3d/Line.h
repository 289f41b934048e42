#pragma once

#include "engine/math3d/Vector.h"

namespace kivo::math3d {

// A line segment: the points start + t * vector, with t from 0 to 1.
template <class T>
struct _Line3 {
    _Vector3<T> start, vector;
};

// Rotates the point around the line. The vector of the line can have any length except 0. Like all rotations here, this
// one is right-handed.
Vector3 RotatePointAroundAxis(const Vector3 &point, const Line3 &axis, float angle);

} // namespace kivo::math3d
