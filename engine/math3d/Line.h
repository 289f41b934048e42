#pragma once

#include "engine/math3d/Vector.h"

namespace kivo::math3d {

// The points start + t * vector with t from 0 to 1.
template <class T>
struct _Line3 {
    _Vector3<T> start, vector;
};

} // namespace kivo::math3d
