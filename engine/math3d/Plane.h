#pragma once

#include "engine/math3d/Vector.h"

namespace kivo::math3d {

// The points p with normal · p = distance.
struct Plane {
    Vector3 normal;
    float distance = 0;

    // Positive on the side to which the normal points.
    float DistanceTo(const Vector3 &point) const { return normal.Dot(point) - distance; }
};

// The plane with the normal (b - a) x (c - a). False, with `out` unchanged, when the points lie (nearly) on one line.
bool PlaneFromPoints(const Vector3 &a, const Vector3 &b, const Vector3 &c, Plane &out);

} // namespace kivo::math3d
