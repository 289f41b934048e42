#pragma once

#include "engine/math3d/Quaternion.h"

#include <cstdint>

namespace kivo::world {

struct Transform;

// The parts of a placement, as bits. Files store them.
struct TransChannel {
    static constexpr uint16_t kPosition = 1, kRotation = 2, kScale = 4, kAll = 7;
};

void CopyChannels(const Transform &from, Transform &to, uint16_t channels);
// The others become those of the identity.
void KeepChannels(Transform &transform, uint16_t channels);

// A placement in the form in which keys are stored and poses are mixed. A plain value, the identity at first.
// Hot: skeletons call all of this for every bone.
struct TransInfo {
    math3d::Vector3 position;
    math3d::Quaternion rotation; // with an Euler order, x, y and z are the angles about the axes
    math3d::Vector3 scale = {1, 1, 1};
    uint8_t eulerOrder = 0; // a math3d::EulerOrder; 0 for a quaternion

    static TransInfo Of(const Transform &transform);
    // Position and scale of the transform as the parent sees it; no rotation.
    static TransInfo FromTransform(const Transform &parent, const Transform &transform);
    // The rotation takes the form that eulerOrder asks for.
    void SetFromMatrix(const math3d::Matrix &matrix);

    math3d::Quaternion GetQuaternion() const;
    void ToMatrix(math3d::Matrix &out) const;
    void ToTransform(Transform &out) const;
};

constexpr math3d::Quaternion Conjugate(const math3d::Quaternion &q) { return {-q.x, -q.y, -q.z, q.w}; }

// Hamilton's product p x q, normalised: it turns by q first, where the product of matrices would turn by p first.
inline math3d::Quaternion UnitProduct(math3d::Quaternion p, const math3d::Quaternion &q) {
    p.PostMultiply(q);
    return p;
}

// Moves a towards b, which it is at t = 1. Quaternions take the shortest way, Euler angles go one by one.
void Lerp(TransInfo &a, const TransInfo &b, float t);
// With a weight each for position (x), rotation (y) and scale (z).
void Lerp3(TransInfo &a, const TransInfo &b, const math3d::Vector3 &weights);

// The three below take scales as summands, not as factors, and change nothing where they meet Euler angles.

// Adds a part of b; a negative weight takes it away. With `post`, b's turn applies before a's, else after it.
void TransInfoAdd(TransInfo &a, const TransInfo &b, float weight, bool post);
// The sign is 1 or -1.
void AddOrSubtract(TransInfo &a, const TransInfo &b, int sign);
// What added to a gives b.
void Difference(const TransInfo &a, const TransInfo &b, TransInfo &out);

} // namespace kivo::world
