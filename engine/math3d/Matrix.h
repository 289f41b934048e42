#pragma once

#include "engine/math3d/Vector.h"

// Points are row vectors: p' = p * M, and a * b applies a first. Rows 0 to 2 are the transformed X, Y, and Z axes. Row
// 3 of a 4x4 matrix is the translation. Angles are in radians.

namespace kivo::math3d {

// The order in which rotations around the three axes are applied. Files and scripts store these values. If a function
// gets any other value, it does not change its outputs.
enum class EulerOrder : int { XYZ = 1, YZX = 2, ZXY = 3, XZY = 4, YXZ = 5, ZYX = 6 };

// A rotation.
template <>
struct _Matrix3<float> {
    float m[3][3] = {};

    bool operator==(const _Matrix3 &) const = default;

    Vector3 GetRow(int row) const { return {m[row][0], m[row][1], m[row][2]}; }
    void SetRow(int row, const Vector3 &v) { m[row][0] = v.x, m[row][1] = v.y, m[row][2] = v.z; }
    void SetRows(const Vector3 &x, const Vector3 &y, const Vector3 &z) { SetRow(0, x), SetRow(1, y), SetRow(2, z); }
    void GetRows(Vector3 &x, Vector3 &y, Vector3 &z) const { x = GetRow(0), y = GetRow(1), z = GetRow(2); }

    void SetIdentity() { *this = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}}; }
    void MakeRotationX(float angle);
    void MakeRotationY(float angle);
    void MakeRotationZ(float angle);
    // The axis must be a unit vector.
    void MakeAxisAngle(const Vector3 &axis, float angle);
    // Row 2 is the forward direction, and row 1 points up as far as possible. If `forward` and `up` are nearly
    // parallel, another up vector is used.
    void MakeOrient(const Vector3 &forward, const Vector3 &up);
    // Row 2 is the direction (Z if it is 0). The other rows are rotated around it by `roll`.
    void MakeDirectionRoll(const Vector3 &direction, float roll);
    void FromEuler(float x, float y, float z, EulerOrder order);
    void ToEuler(float &x, float &y, float &z, EulerOrder order) const;

    // out = a * b, with orthonormal rows. `out` may be a or b.
    static void Multiply(const _Matrix3 &a, const _Matrix3 &b, _Matrix3 &out);
    void PostMultiply(const _Matrix3 &b) { Multiply(*this, b, *this); }
    // Uses the Gram-Schmidt process. Row 0 keeps its direction.
    void OrthonormalizeRows();
};

template <>
struct _Matrix<float> {
    float m[4][4] = {};

    bool operator==(const _Matrix &) const = default;
    bool NearlyEquals(const _Matrix &other, const float &epsilon = kTolerance) const;

    Vector3 GetRow(int row) const { return {m[row][0], m[row][1], m[row][2]}; }
    void SetRow(int row, const Vector3 &v) { m[row][0] = v.x, m[row][1] = v.y, m[row][2] = v.z; }
    // Rows 0 to 2, without the fourth column.
    Matrix3 GetAxes() const;
    void SetAxes(const Matrix3 &axes);

    void SetIdentity();
    void MakeTranslation(float x, float y, float z) {
        *this = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {x, y, z, 1}}};
    }
    void MakeOrient(const Vector3 &forward, const Vector3 &up);
    // The axis must be a unit vector.
    static _Matrix MakeRotation(const Vector3 &axis, float angle);
    void ToEuler(float &x, float &y, float &z, EulerOrder order) const { GetAxes().ToEuler(x, y, z, order); }

    void PostMultiply(const _Matrix &b);
    // If the matrix is singular, changes nothing and returns false.
    bool Inverse();

    // If the matrix mirrors, the x scale is negative, so that the rotation never mirrors.
    void Decompose(Vector3 &translation, _Matrix &rotation, Vector3 &scale) const;
    void DecomposeTRS(Vector3 &translation, Matrix3 &rotation, Vector3 &scale) const;
    void GetScale(Vector3 &scale) const;
    bool IsMirrored() const { return GetRow(0).Cross(GetRow(1)).Dot(GetRow(2)) < 0; }
    // Normalizes rows 0 to 2.
    void RemoveScale();
    // Like RemoveScale. If the matrix mirrors, also negates row 0.
    void NormalizeAxes();
};

inline constexpr Matrix kIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

inline void Matrix::SetIdentity() { *this = kIdentity; }

// The translation is 0.
Matrix ToMatrix(const Matrix3 &axes);

namespace detail {

// Four floats at any address. The compiler uses SIMD instructions for them.
typedef float Float4 __attribute__((vector_size(16), aligned(4), may_alias));

inline Float4 LoadRow(const float (&row)[4]) { return *reinterpret_cast<const Float4 *>(&row); }
inline void StoreRow(const Float4 &value, float (&row)[4]) { *reinterpret_cast<Float4 *>(&row) = value; }

} // namespace detail

// out = a * b. `out` may be a or b. Hot path.
inline void Multiply(const Matrix &a, const Matrix &b, Matrix &out) {
    const detail::Float4 b0 = detail::LoadRow(b.m[0]), b1 = detail::LoadRow(b.m[1]), b2 = detail::LoadRow(b.m[2]),
                         b3 = detail::LoadRow(b.m[3]);
    for (int row = 0; row < 4; ++row) {
        const float(&r)[4] = a.m[row];
        detail::StoreRow(r[0] * b0 + r[1] * b1 + r[2] * b2 + r[3] * b3, out.m[row]);
    }
}

inline void Matrix::PostMultiply(const Matrix &b) { Multiply(*this, b, *this); }

inline Matrix Product(const Matrix &a, const Matrix &b) {
    Matrix product;
    Multiply(a, b, product);
    return product;
}

// Returns a singular matrix unchanged.
inline Matrix Inverted(Matrix matrix) {
    matrix.Inverse();
    return matrix;
}

// point = point * matrix, for affine matrices only: ignores the fourth column. Hot path.
inline Vector3 &TransformPointAffine(Vector3 &point, const Matrix &matrix) {
    const detail::Float4 p = point.x * detail::LoadRow(matrix.m[0]) + point.y * detail::LoadRow(matrix.m[1]) +
                             point.z * detail::LoadRow(matrix.m[2]) + detail::LoadRow(matrix.m[3]);
    return point = {p[0], p[1], p[2]};
}

inline Vector3 Transformed(Vector3 point, const Matrix &matrix) { return TransformPointAffine(point, matrix); }

// Rotates a vector: v * rotation, or v * matrix without its translation.
template <class Axes>
Vector3 Rotated(const Vector3 &v, const Axes &axes) {
    return axes.GetRow(0) * v.x + axes.GetRow(1) * v.y + axes.GetRow(2) * v.z;
}

// Applies the inverse rotation: v * the transposed matrix.
inline Vector3 InverseRotated(const Vector3 &v, const Matrix3 &rotation) {
    return {v.Dot(rotation.GetRow(0)), v.Dot(rotation.GetRow(1)), v.Dot(rotation.GetRow(2))};
}

constexpr Matrix3 Transposed(const Matrix3 &r) {
    return {{{r.m[0][0], r.m[1][0], r.m[2][0]}, {r.m[0][1], r.m[1][1], r.m[2][1]}, {r.m[0][2], r.m[1][2], r.m[2][2]}}};
}

// point = point * matrix, divided by the resulting w. Returns 1 / w. Hot path.
inline float TransformPointProjective(Vector3 &point, const Matrix &matrix) {
    const detail::Float4 p = point.x * detail::LoadRow(matrix.m[0]) + point.y * detail::LoadRow(matrix.m[1]) +
                             point.z * detail::LoadRow(matrix.m[2]) + detail::LoadRow(matrix.m[3]);
    const float r = 1 / p[3];
    point = {p[0] * r, p[1] * r, p[2] * r};
    return r;
}

// Like Matrix3::FromEuler for a 4x4 matrix. The translation is 0.
void EulerToMatrix(float x, float y, float z, Matrix &out, EulerOrder order);

} // namespace kivo::math3d
