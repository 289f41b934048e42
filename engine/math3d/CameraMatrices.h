#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/math3d/Plane.h"

// Matrices for cameras, shadows, and mirrors. The depth is 0 at the near plane and 1 at the far plane.

namespace kivo::math3d {

inline Matrix MakeOrtho(float width, float height, float zNear, float zFar) {
    const float z = 1 / (zFar - zNear);
    return {{{2 / width, 0, 0, 0}, {0, 2 / height, 0, 0}, {0, 0, z, 0}, {0, 0, -z * zNear, 1}}};
}

// At distance 1, half the width is 1 / scaleX, and half the height is 1 / scaleY.
inline Matrix MakePerspective(float scaleX, float scaleY, float zNear, float zFar) {
    const float z = zFar / (zFar - zNear);
    return {{{scaleX, 0, 0, 0}, {0, scaleY, 0, 0}, {0, 0, z, 1}, {0, 0, -z * zNear, 0}}};
}

// The normal of the plane must be a unit vector.
inline Matrix MakeReflection(const Plane &plane) {
    const Vector3 &n = plane.normal;
    Matrix matrix = kIdentity;
    matrix.SetRow(0, matrix.GetRow(0) - n * (2 * n.x));
    matrix.SetRow(1, matrix.GetRow(1) - n * (2 * n.y));
    matrix.SetRow(2, matrix.GetRow(2) - n * (2 * n.z));
    matrix.SetRow(3, n * (2 * plane.distance));
    return matrix;
}

} // namespace kivo::math3d
