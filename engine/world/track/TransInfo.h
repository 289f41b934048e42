#pragma once

#include "engine/math3d/Quaternion.h"

#include <cstdint>

namespace kivo::world {

struct Transform;

// The parts of a transform, as bits. These values are stored in files.
struct TransChannel {
    static constexpr uint16_t kPosition = 1, kRotation = 2, kScale = 4, kAll = 7;
};

void CopyChannels(const Transform &from, Transform &to, uint16_t channels);
// Resets all other channels to the identity.
void KeepChannels(Transform &transform, uint16_t channels);

// A transform in the form that is used to store keys and to blend poses. A plain value, the identity by default.
// Hot path: skeletons call all of this for every bone.
struct TransInfo {
    math3d::Vector3 position;
    math3d::Quaternion rotation; // with an Euler order, x, y and z are the angles about the axes
    math3d::Vector3 scale = {1, 1, 1};
    uint8_t eulerOrder = 0; // a math3d::EulerOrder; 0 for a quaternion

    static TransInfo Of(const Transform &transform);
    // Position and scale of `transform` relative to `parent`, without the rotation.
    static TransInfo FromTransform(const Transform &parent, const Transform &transform);
    // Stores the rotation in the form that eulerOrder specifies.
    void SetFromMatrix(const math3d::Matrix &matrix);

    math3d::Quaternion GetQuaternion() const;
    void ToMatrix(math3d::Matrix &out) const;
    void ToTransform(Transform &out) const;
};

constexpr math3d::Quaternion Conjugate(const math3d::Quaternion &q) { return {-q.x, -q.y, -q.z, q.w}; }

// The normalized Hamilton product p x q. It rotates by q first, unlike a product of matrices, which would rotate by p
// first.
inline math3d::Quaternion UnitProduct(math3d::Quaternion p, const math3d::Quaternion &q) {
    p.PostMultiply(q);
    return p;
}

// Interpolates from a (t = 0) to b (t = 1), and stores the result in a. Quaternions take the shortest path, Euler
// angles are interpolated one by one.
void Lerp(TransInfo &a, const TransInfo &b, float t);
// Uses separate weights for position (x), rotation (y) and scale (z).
void Lerp3(TransInfo &a, const TransInfo &b, const math3d::Vector3 &weights);

// The next three functions add scales instead of multiplying them, and do nothing if there are Euler angles.

// Adds `weight` times b. The weight can be negative. With `post`, b's rotation is applied before a's, otherwise after
// it.
void TransInfoAdd(TransInfo &a, const TransInfo &b, float weight, bool post);
// `sign` is 1 or -1.
void AddOrSubtract(TransInfo &a, const TransInfo &b, int sign);
// Computes what has to be added to a to get b.
void Difference(const TransInfo &a, const TransInfo &b, TransInfo &out);

} // namespace kivo::world
