#pragma once

#include "engine/collision/Limits.h"
#include "engine/math3d/AABB.h"

#include <LinearMath/btTransform.h>

// The world is left-handed and uses row vectors. The physics is right-handed and uses column vectors. So z is negated
// and rotations are transposed, in this file only. Hot path.
namespace kivo::collision {

using math3d::Matrix;
using math3d::Matrix3;
using math3d::Vector3;

inline btVector3 ToPhysics(const Vector3 &v) { return {v.x, v.y, -v.z}; }
inline Vector3 ToWorld(const btVector3 &v) { return {v.x(), v.y(), -v.z()}; }

// For rotation axes and angular velocities. Mirroring reverses the direction of a rotation.
inline btVector3 TurnToPhysics(const Vector3 &v) { return {-v.x, -v.y, v.z}; }
inline Vector3 TurnToWorld(const btVector3 &v) { return {-v.x(), -v.y(), v.z()}; }

// For sizes, and for positions in a body's own space.
inline btVector3 Unconverted(const Vector3 &v) { return {v.x, v.y, v.z}; }
inline Vector3 Unconverted(const btVector3 &v) { return {v.x(), v.y(), v.z()}; }

inline btMatrix3x3 ToPhysics(const Matrix3 &rotation) {
    const auto &m = rotation.m;
    return {m[0][0], m[1][0], -m[2][0], m[0][1], m[1][1], -m[2][1], -m[0][2], -m[1][2], m[2][2]};
}
inline Matrix3 ToWorld(const btMatrix3x3 &b) {
    return {{{b[0][0], b[1][0], -b[2][0]}, {b[0][1], b[1][1], -b[2][1]}, {-b[0][2], -b[1][2], b[2][2]}}};
}

inline btTransform TranslationTo(const btVector3 &position) {
    return btTransform(btMatrix3x3::getIdentity(), position);
}
inline btTransform ToPhysics(const Matrix3 &rotation, const Vector3 &position) {
    return btTransform(ToPhysics(rotation), ToPhysics(position));
}
inline Matrix ToWorld(const btTransform &pose, const Vector3 &scale) {
    const Matrix3 axes = ToWorld(pose.getBasis());
    const Vector3 x = axes.GetRow(0) * scale.x, y = axes.GetRow(1) * scale.y, z = axes.GetRow(2) * scale.z;
    const Vector3 at = ToWorld(pose.getOrigin());
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {at.x, at.y, at.z, 1}}};
}

inline AABB ToWorldBox(const btVector3 &min, const btVector3 &max) {
    const Vector3 center = ToWorld((max + min) / 2), half = Unconverted((max - min) / 2);
    return {center + half, center - half, half};
}

inline bool IsWithinLimits(const btVector3 &v) { return IsWithinLimits(Unconverted(v)); }
inline bool IsWithinLimits(const btTransform &pose) {
    const btMatrix3x3 &basis = pose.getBasis();
    return IsWithinLimits(pose.getOrigin()) && IsWithinLimits(basis[0] + basis[1] + basis[2]);
}

// Returns the closest pure rotation, because bodies cannot be scaled or sheared. Returns the identity for degenerate
// axes.
inline Matrix3 ToRotation(const Matrix3 &axes) {
    const Vector3 x = axes.GetRow(0).Normalized(), z = x.Cross(axes.GetRow(1)).Normalized();
    Matrix3 rotation;
    if (z.Length() > 0.5f)
        rotation.SetRows(x, z.Cross(x), z);
    else
        rotation.SetIdentity();
    return rotation;
}

// Drops the scale of the matrix, or writes it to `scale`.
inline btTransform ToPhysics(const Matrix &matrix, Vector3 *scale = nullptr) {
    Vector3 position, ownScale;
    Matrix3 rotation;
    matrix.DecomposeTRS(position, rotation, scale ? *scale : ownScale);
    return ToPhysics(ToRotation(rotation), position);
}

} // namespace kivo::collision
