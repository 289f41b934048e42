#pragma once

#include "engine/math3d/Vector.h"

namespace kivo::math3d {

// The points start + t * vector with t from 0 to 1.
template <class T>
struct _Line3 {
    _Vector3<T> start, vector;
};

// The point turned about the line, whose vector may have any length but 0; a right-handed turn, as all are here.
Vector3 RotatePointAroundAxis(const Vector3 &point, const Line3 &axis, float angle);

} // namespace kivo::math3d
