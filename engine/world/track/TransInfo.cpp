/*
 * Converts a position, rotation and scale to and from transforms and matrices, and blends or adds
 * them. The rotation has two forms: a quaternion if eulerOrder is 0, otherwise three angles in x,
 * y and z, applied in that order. Code that reads it must check eulerOrder first. Interpolation
 * handles both forms, while TransInfoAdd, AddOrSubtract and Difference work on quaternions only
 * and otherwise leave their target alone.
 */
#include "engine/world/track/TransInfo.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using math3d::EulerOrder;
using math3d::Quaternion;
using math3d::Vector3;

namespace {

void MoveTowards(Vector3 &a, const Vector3 &b, float t) {
    // Skipping tiny differences leaves `a` exactly as it was, without rounding.
    if (t != 0 && !a.IsEqual(b, math3d::kTolerance)) a += (b - a) * t;
}

} // namespace

void CopyChannels(const Transform &from, Transform &to, uint16_t channels) {
    if (channels & TransChannel::kPosition) to.position = from.position;
    // The flags go with the rotation, because they record whether there is one.
    if (channels & TransChannel::kRotation) to.rotation = from.rotation, to.flags = from.flags;
    if (channels & TransChannel::kScale) to.scale = from.scale;
}

// Copies the defaults into the channels that are not named: keeping only the position resets
// rotation and scale.
void KeepChannels(Transform &transform, uint16_t channels) { CopyChannels({}, transform, uint16_t(~channels)); }

TransInfo TransInfo::Of(const Transform &transform) {
    return {transform.position,
            transform.HasRotation() ? math3d::QuaternionFromMatrix3(transform.rotation) : Quaternion{},
            transform.scale};
}

TransInfo TransInfo::FromTransform(const Transform &parent, const Transform &transform) {
    // The rotation is not converted and keeps its default.
    return {.position = parent.InverseTransformPoint(transform.position),
            .scale = Unscaled(transform.scale, parent.scale)};
}

void TransInfo::SetFromMatrix(const math3d::Matrix &matrix) {
    math3d::Matrix3 axes;
    matrix.DecomposeTRS(position, axes, scale);
    // The current eulerOrder decides the form of the result, so it must be set before the call.
    if (eulerOrder)
        axes.ToEuler(rotation.x, rotation.y, rotation.z, EulerOrder(eulerOrder));
    else
        rotation = math3d::QuaternionFromMatrix3(axes);
}

Quaternion TransInfo::GetQuaternion() const {
    if (!eulerOrder) return rotation;
    Quaternion turn;
    math3d::QuaternionFromEuler(rotation.x, rotation.y, rotation.z, turn, EulerOrder(eulerOrder));
    return turn;
}

void TransInfo::ToMatrix(math3d::Matrix &out) const {
    Transform transform;
    ToTransform(transform);
    transform.ToMatrix(out);
}

void TransInfo::ToTransform(Transform &out) const {
    out.position = position;
    out.scale = scale;
    if (eulerOrder) {
        out.rotation = Transform::kNoRotation; // the result if the order is not valid
        out.rotation.FromEuler(rotation.x, rotation.y, rotation.z, EulerOrder(eulerOrder));
    } else {
        math3d::QuaternionToMatrix3(rotation, out.rotation);
    }
    // Must follow both branches, since each has written a new rotation.
    out.UpdateRotationFlag();
}

void Lerp(TransInfo &a, const TransInfo &b, float t) { Lerp3(a, b, {t, t, t}); }

void Lerp3(TransInfo &a, const TransInfo &b, const Vector3 &weights) {
    // The weights are x for the position, y for the rotation and z for the scale.
    MoveTowards(a.position, b.position, weights.x);
    MoveTowards(a.scale, b.scale, weights.z);
    const float t = weights.y;
    if (t == 0) return;
    Quaternion &turn = a.rotation;
    // Angles are blended one by one and take no shortcut: halfway from 0 to 1.5 turns is 0.75 of a
    // turn.
    if (a.eulerOrder && a.eulerOrder == b.eulerOrder) {
        turn.x += (b.rotation.x - turn.x) * t;
        turn.y += (b.rotation.y - turn.y) * t;
        turn.z += (b.rotation.z - turn.z) * t;
    } else { // also for angles of different orders, which can only be interpolated as quaternions
        // Both quaternions are made before `turn`, which is part of `a`, is overwritten.
        // eulerOrder is cleared only afterwards, or GetQuaternion would take the angles for a
        // quaternion.
        turn.Slerp(a.GetQuaternion(), b.GetQuaternion(), t, true);
        a.eulerOrder = 0;
    }
}

void TransInfoAdd(TransInfo &a, const TransInfo &b, float weight, bool post) {
    if (a.eulerOrder || b.eulerOrder)
        return common::LogWarning("TransInfo uses euler angles and function 'TransInfoAdd' does not support this now.");
    a.position += b.position * weight;
    // The scale is added, not multiplied, so `b` acts as a difference: 1 plus 1 at weight 0.5
    // gives 1.5.
    a.scale += b.scale * weight;
    Quaternion whole = b.rotation, part;
    // A negative weight turns the other way: -0.5 goes half the way to the inverse. The conjugate
    // is the inverse only for a unit quaternion, so it is normalized first.
    if (weight < 0) {
        whole.Normalize();
        whole = Conjugate(whole);
    }
    part.Slerp({}, whole, weight < 0 ? -weight : weight, true);
    // `post` decides on which side the partial turn is multiplied, which matters because the order
    // of rotations does.
    a.rotation = post ? UnitProduct(a.rotation, part) : UnitProduct(part, a.rotation);
}

void AddOrSubtract(TransInfo &a, const TransInfo &b, int sign) {
    if (a.eulerOrder || b.eulerOrder || (sign != 1 && sign != -1)) return;
    a.position += b.position * float(sign);
    a.scale += b.scale * float(sign);
    // Adding the result of Difference(a, b) to `a` leads back to `b`, provided the rotations are
    // unit quaternions: b * conj(a) * a = b. This needs the difference on the left, as here.
    a.rotation = UnitProduct(sign > 0 ? b.rotation : Conjugate(b.rotation), a.rotation);
}

void Difference(const TransInfo &a, const TransInfo &b, TransInfo &out) {
    if (a.eulerOrder || b.eulerOrder) return;
    // The value is complete before it is assigned, so `out` may be `a` or `b`. Scales 1 and 3 give
    // 2.
    out = {b.position - a.position, UnitProduct(b.rotation, Conjugate(a.rotation)), b.scale - a.scale};
}

} // namespace kivo::world
