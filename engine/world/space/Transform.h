#pragma once

#include "engine/math3d/Components.h"
#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo::world {

// Position, rotation and scale. Maps a point p to (p scaled per axis) x rotation + position. The identity by default.
// Hot path: most transforms have no rotation, and the flag saves them the matrix products.
struct Transform {
    static constexpr uint32_t kHasRotation = 2;
    static constexpr math3d::Matrix3 kNoRotation = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

    math3d::Vector3 position;
    math3d::Vector3 scale = {1, 1, 1};
    math3d::Matrix3 rotation = kNoRotation; // call UpdateRotationFlag after writing it
    uint32_t flags = 0;

    // A mirroring matrix gives a negative x scale. Shear is lost.
    static Transform FromMatrix(const math3d::Matrix &matrix);
    void Set(const math3d::Vector3 &newPosition, const math3d::Matrix3 &newRotation, const math3d::Vector3 &newScale);
    void SetRotation(const math3d::Matrix3 &newRotation);
    // See Matrix3::MakeOrient.
    void SetOrient(const math3d::Vector3 &forward, const math3d::Vector3 &up);
    void UpdateRotationFlag() { flags = rotation == kNoRotation ? 0 : kHasRotation; }
    bool HasRotation() const { return flags & kHasRotation; }

    // Applies `parent` after this transform: local.Combine(parentWorld) gives the world transform.
    void Combine(const Transform &parent);
    // Undoes Combine. Values are not divided by a scale of 0.
    void CombineInverse(const Transform &parent);
    // Maps points back exactly. If the scale is not uniform, the rows of the inverted rotation are no longer unit
    // vectors.
    void Invert();
    // Returns the parent with which `inner` combines to `placed`.
    static Transform GetFrame(const Transform &inner, const Transform &placed);

    void ToMatrix(math3d::Matrix &out) const;
    math3d::Vector3 TransformPoint(const math3d::Vector3 &point) const;
    math3d::Vector3 InverseTransformPoint(const math3d::Vector3 &point) const;

    bool IsScaled() const { return !scale.IsEqual({1, 1, 1}, math3d::kTolerance); }
    bool IsMirrored() const { return scale.x * scale.y * scale.z < 0; }
    // The largest scale of the three axes, without the sign.
    float GetLargestScale() const;
};

inline Transform Transform::FromMatrix(const math3d::Matrix &matrix) {
    Transform result;
    matrix.DecomposeTRS(result.position, result.rotation, result.scale);
    result.UpdateRotationFlag();
    return result;
}

inline void Transform::Set(const math3d::Vector3 &newPosition, const math3d::Matrix3 &newRotation,
                           const math3d::Vector3 &newScale) {
    position = newPosition;
    scale = newScale;
    SetRotation(newRotation);
}

inline void Transform::SetRotation(const math3d::Matrix3 &newRotation) {
    rotation = newRotation;
    UpdateRotationFlag();
}

inline void Transform::SetOrient(const math3d::Vector3 &forward, const math3d::Vector3 &up) {
    rotation.MakeOrient(forward, up);
    UpdateRotationFlag();
}

inline void Transform::Combine(const Transform &parent) {
    if (this == &parent) return;
    if (parent.HasRotation()) {
        if (HasRotation())
            rotation.PostMultiply(parent.rotation);
        else
            rotation = parent.rotation;
        flags = kHasRotation;
    }
    scale = Scaled(scale, parent.scale);
    position = parent.TransformPoint(position);
}

inline void Transform::CombineInverse(const Transform &parent) {
    if (this == &parent) return;
    if (parent.HasRotation()) {
        if (HasRotation())
            rotation.PostMultiply(Transposed(parent.rotation));
        else
            rotation = Transposed(parent.rotation);
        flags = kHasRotation;
    }
    scale = Unscaled(scale, parent.scale);
    position = parent.InverseTransformPoint(position);
}

inline void Transform::Invert() {
    position = InverseTransformPoint({});
    if (HasRotation()) {
        const math3d::Matrix3 back = Transposed(rotation);
        rotation.SetRows(Unscaled(back.GetRow(0) * scale.x, scale), Unscaled(back.GetRow(1) * scale.y, scale),
                         Unscaled(back.GetRow(2) * scale.z, scale));
    }
    scale = Unscaled({1, 1, 1}, scale);
}

inline Transform Transform::GetFrame(const Transform &inner, const Transform &placed) {
    Transform frame = {{}, Unscaled(placed.scale, inner.scale), placed.rotation, placed.flags};
    if (inner.HasRotation()) {
        math3d::Matrix3::Multiply(Transposed(inner.rotation), placed.rotation, frame.rotation);
        frame.UpdateRotationFlag();
    }
    frame.position = placed.position - frame.TransformPoint(inner.position);
    return frame;
}

inline void Transform::ToMatrix(math3d::Matrix &out) const {
    const math3d::Vector3 s = IsScaled() ? scale : math3d::Vector3{1, 1, 1};
    const auto &r = rotation.m;
    out = {{{r[0][0] * s.x, r[0][1] * s.x, r[0][2] * s.x, 0},
            {r[1][0] * s.y, r[1][1] * s.y, r[1][2] * s.y, 0},
            {r[2][0] * s.z, r[2][1] * s.z, r[2][2] * s.z, 0},
            {position.x, position.y, position.z, 1}}};
}

inline math3d::Vector3 Transform::TransformPoint(const math3d::Vector3 &point) const {
    const math3d::Vector3 scaled = Scaled(point, scale);
    return (HasRotation() ? Rotated(scaled, rotation) : scaled) + position;
}

inline math3d::Vector3 Transform::InverseTransformPoint(const math3d::Vector3 &point) const {
    const math3d::Vector3 offset = point - position;
    return Unscaled(HasRotation() ? InverseRotated(offset, rotation) : offset, scale);
}

inline float Transform::GetLargestScale() const {
    const auto [x, y, z] = Abs(scale);
    const float larger = x < y ? y : x;
    return larger < z ? z : larger;
}

} // namespace kivo::world
