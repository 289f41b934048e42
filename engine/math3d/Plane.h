#pragma once

#include "engine/math3d/Vector.h"

namespace kivo::math3d {

// The points p with normal · p = distance.
struct Plane {
    Vector3 normal;
    float distance = 0;

    // Positive on the side that the normal points to.
    float DistanceTo(const Vector3 &point) const { return normal.Dot(point) - distance; }
};

// Calculates the plane with the normal (b - a) x (c - a). If the points are (nearly) on a line, returns false and does
// not change `out`.
bool PlaneFromPoints(const Vector3 &a, const Vector3 &b, const Vector3 &c, Plane &out);

} // namespace kivo::math3d
