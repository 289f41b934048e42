#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::math3d {

// A rotation; w is the scalar part.
struct Quaternion {
    float x = 0, y = 0, z = 0, w = 1;

    constexpr bool operator==(const Quaternion &) const = default;
    Quaternion &operator+=(const Quaternion &q) {
        x += q.x, y += q.y, z += q.z, w += q.w;
        return *this;
    }
    constexpr float Dot(const Quaternion &q) const { return x * q.x + y * q.y + z * q.z + w * q.w; }
    // Does nothing if all components are 0.
    void Normalize();

    // The axis must be a unit vector.
    Quaternion &SetAxisAngle(const Vector3 &axis, float angle);
    // this = this * q, normalized. Applies the rotation q first, then the old value.
    void PostMultiply(const Quaternion &q);
    // Interpolates between a (t = 0) and b (t = 1).
    void Slerp(const Quaternion &a, const Quaternion &b, float t, bool shortestPath);
    // Returns the rotated vector.
    Vector3 Rotate(const Vector3 &v) const;
};

void QuaternionToMatrix(const Quaternion &q, Matrix &out);
void QuaternionToMatrix3(const Quaternion &q, Matrix3 &out);
Quaternion QuaternionFromMatrix(const Matrix &matrix);
Quaternion QuaternionFromMatrix3(const Matrix3 &matrix);
void QuaternionFromEuler(float x, float y, float z, Quaternion &out, EulerOrder order);
void QuaternionToEuler(const Quaternion &q, float &x, float &y, float &z, EulerOrder order);

} // namespace kivo::math3d
