#include "engine/math3d/Quaternion.h"

#include "engine/math3d/Angles.h"

#include <cmath>

namespace kivo::math3d {

namespace {

Quaternion Mix(const Quaternion &a, float weightA, const Quaternion &b, float weightB) {
    return {a.x * weightA + b.x * weightB, a.y * weightA + b.y * weightB, a.z * weightA + b.z * weightB,
            a.w * weightA + b.w * weightB};
}

Quaternion Product(const Quaternion &a, const Quaternion &b) {
    return {b.w * a.x + b.x * a.w + b.z * a.y - b.y * a.z, b.y * a.w - b.z * a.x + b.w * a.y + b.x * a.z,
            b.y * a.x + b.z * a.w - b.x * a.y + b.w * a.z, b.w * a.w - b.x * a.x - b.y * a.y - b.z * a.z};
}

} // namespace

void Quaternion::Normalize() {
    const float length = std::sqrt(Dot(*this));
    if (length > 0) *this = {x / length, y / length, z / length, w / length};
}

Quaternion &Quaternion::SetAxisAngle(const Vector3 &axis, float angle) {
    const auto [sine, cosine] = SinCos(angle * 0.5f);
    return *this = {axis.x * sine, axis.y * sine, axis.z * sine, cosine};
}

void Quaternion::PostMultiply(const Quaternion &q) {
    *this = Product(*this, q);
    Normalize();
}

void Quaternion::Slerp(const Quaternion &a, const Quaternion &b, float t, bool shortestPath) {
    float dot = a.Dot(b);
    // b and -b are the same rotation.
    const float sign = dot < 0 && shortestPath ? -1.f : 1.f;
    dot *= sign;
    if (dot > 0.9999f) {
        *this = Mix(a, 1 - t, b, sign * t);
        Normalize();
        return;
    }
    if (dot <= -1) { // all paths are equally long, and both ends are the same rotation
        *this = a;
        return;
    }
    const float angle = std::acos(dot), sine = std::sin(angle);
    *this = Mix(a, std::sin((1 - t) * angle) / sine, b, sign * std::sin(t * angle) / sine);
}

Vector3 Quaternion::Rotate(const Vector3 &v) const {
    const Quaternion turned = Product(Product(*this, {v.x, v.y, v.z, 0}), {-x, -y, -z, w});
    return {turned.x, turned.y, turned.z};
}

void QuaternionToMatrix3(const Quaternion &q, Matrix3 &out) {
    const float xx = 2 * q.x * q.x, yy = 2 * q.y * q.y, zz = 2 * q.z * q.z;
    const float xy = 2 * q.x * q.y, xz = 2 * q.x * q.z, yz = 2 * q.y * q.z;
    const float wx = 2 * q.w * q.x, wy = 2 * q.w * q.y, wz = 2 * q.w * q.z;
    out = {{{1 - yy - zz, xy + wz, xz - wy}, {xy - wz, 1 - xx - zz, yz + wx}, {xz + wy, yz - wx, 1 - xx - yy}}};
}

void QuaternionToMatrix(const Quaternion &q, Matrix &out) {
    Matrix3 axes;
    QuaternionToMatrix3(q, axes);
    out = ToMatrix(axes);
}

Quaternion QuaternionFromMatrix3(const Matrix3 &matrix) {
    const auto &m = matrix.m;
    const float trace = m[0][0] + m[1][1] + m[2][2];
    Quaternion q;
    if (trace >= 1e-4f) {
        const float s = std::sqrt(trace + 1), h = 0.5f / s;
        q = {(m[1][2] - m[2][1]) * h, (m[2][0] - m[0][2]) * h, (m[0][1] - m[1][0]) * h, s / 2};
    } else {
        // Start with the largest component, because the others are divided by it.
        int i = m[1][1] > m[0][0] ? 1 : 0;
        if (m[2][2] > m[i][i]) i = 2;
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        const float s = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1), h = 0.5f / s;
        float v[3];
        v[i] = s / 2;
        v[j] = (m[i][j] + m[j][i]) * h;
        v[k] = (m[i][k] + m[k][i]) * h;
        q = {v[0], v[1], v[2], (m[j][k] - m[k][j]) * h};
    }
    q.Normalize();
    return q;
}

Quaternion QuaternionFromMatrix(const Matrix &matrix) { return QuaternionFromMatrix3(matrix.GetAxes()); }

void QuaternionFromEuler(float x, float y, float z, Quaternion &out, EulerOrder order) {
    Matrix3 matrix;
    QuaternionToMatrix3(out, matrix); // unchanged if the order is invalid
    matrix.FromEuler(x, y, z, order);
    out = QuaternionFromMatrix3(matrix);
}

void QuaternionToEuler(const Quaternion &q, float &x, float &y, float &z, EulerOrder order) {
    Matrix3 matrix;
    QuaternionToMatrix3(q, matrix);
    matrix.ToEuler(x, y, z, order);
}

} // namespace kivo::math3d
