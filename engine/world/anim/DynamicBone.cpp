#include "engine/world/anim/DynamicBone.h"

#include "engine/world/anim/RotationBetween.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

namespace {

constexpr float kGravity = -9.8f;
constexpr float kMinSine = 0.001f;
constexpr float kTeleportDistance = 1; // meters per frame above the normal speed
constexpr float kStepRate = 60;        // steps per second to which the parameters refer
constexpr float kShortestStep = 0.25f; // steps
constexpr float kLongestFrame = 1;     // seconds; after longer ones, only the end is simulated

} // namespace

DynamicBone::DynamicBone(const DynamicBoneParams &params) : params_(params) {
    if (!(params_.mass > 0)) params_.mass = 1;
}

const Matrix &DynamicBone::Update(const Matrix &local, const Matrix &parentWorld, DynamicBone *parent, float seconds) {
    // The topmost bone decides for all below it.
    hasTeleported_ = parent ? parent->hasTeleported_ : isStarted_ && IsTeleport(parentWorld, seconds);
    local_ = local;
    parentWorld_ = parent ? parent->world_ : parentWorld;
    const Matrix rest = Product(local, parentWorld_);
    const Vector3 origin = rest.GetRow(3), direction = rest.GetRow(0).Normalized();

    // The particle starts at its rest position, and again if a value is not finite any more. After a teleport or a
    // sudden turn, it moves along, and hangs as before.
    if (!std::exchange(isStarted_, true) || hasTeleported_ ||
        !std::isfinite(current_.Dot(current_) + velocity_.Dot(velocity_))) {
        const Vector3 hanging = Product(Repeat(local), parentWorld_).GetRow(0).Normalized();
        previous_ = current_ = origin + hanging * params_.restLength, velocity_ = {}, origin_ = origin;
    }
    if (seconds > 0) {
        // Only the first step has a different length. If the lengths changed together, the bone would tremble whenever
        // frames take a little more or less time.
        const float whole = std::min(seconds, kLongestFrame);
        const Vector3 above = parent ? parent->current_ : Vector3{};
        float begin = 0;
        for (int later = std::max(int(whole * kStepRate - kShortestStep), 0); later >= 0; --later) {
            const float end = whole - float(later) / kStepRate;
            if (parent) parent->current_ = above;
            Advance(origin - (origin - origin_) * (1 - end / whole), direction, parent, end - begin);
            begin = end;
        }
    }
    origin_ = origin;
    // The constraints only need the aim from before the step, so aiming once at the end is enough.
    if (parent) parent->UpdateAim(), parentWorld_ = parent->world_;
    UpdateAim();
    return corrected_;
}

bool DynamicBone::IsTeleport(const Matrix &to, float seconds) {
    const Vector3 displacement = to.GetRow(3) - parentWorld_.GetRow(3), travelled = travel_ * seconds;
    if (seconds > 0) travel_ = displacement / seconds;
    float likeness = 0, whole = 0; // a turn by 60 degrees leaves two thirds
    for (int axis = 0; axis < 3; ++axis) {
        const Vector3 before = parentWorld_.GetRow(axis), after = to.GetRow(axis);
        likeness += before.Dot(after), whole += before.Length() * after.Length();
    }
    return likeness * 3 < whole * 2 ||
           (displacement.Length() > travelled.Length() && (displacement - travelled).Length() > kTeleportDistance);
}

void DynamicBone::Advance(const Vector3 &origin, const Vector3 &direction, DynamicBone *parent, float seconds) {
    const float part = seconds * kStepRate, length = params_.restLength;
    velocity_.y += kGravity * seconds;
    velocity_ *= std::pow(std::max(1 - params_.damping, 0.f), part);
    current_ = previous_ + velocity_ * seconds;

    Constrain((current_ - origin).Dot(direction) - length, direction, params_.planeStiffness, part, parent);
    const Vector3 arm = current_ - origin;
    Constrain(arm.Dot(arm) - length * length, arm * 2, params_.distanceStiffness, part, parent);
    const Vector3 miss = current_ - origin - direction * length;
    Constrain(miss.Dot(miss), miss * 2, params_.tipStiffness, part, parent);

    velocity_ = (current_ - previous_) / seconds;
    previous_ = current_;
}

// A constraint pulls like a spring. So to swing as fast in shorter steps, it has to correct less by the square of their
// length. This does not apply to the parent, whose gradient is the opposite: it gives way only until its next step.
void DynamicBone::Constrain(float fault, const Vector3 &gradient, float stiffness, float part, DynamicBone *parent) {
    stiffness = std::clamp(stiffness, 0.f, 1.f);
    const float own = 1 / params_.mass, other = parent ? 1 / parent->params_.mass : 0;
    const float sum = gradient.Dot(gradient) * (own + other);
    if (!(sum > math3d::kTolerance)) return;
    const Vector3 step = gradient * (fault / sum);
    current_ -= step * (own * (1 - std::pow(1 - stiffness, part * part)));
    if (parent) parent->current_ += step * (other * stiffness);
}

void DynamicBone::UpdateAim() {
    const Vector3 particle = Transformed(current_, Inverted(parentWorld_));
    const auto turn = RotationBetween(local_.GetRow(0), particle - local_.GetRow(3), kMinSine);
    math3d::QuaternionToMatrix(turn.value_or(math3d::Quaternion{}), turn_);
    corrected_ = Repeat(local_);
    world_ = Product(corrected_, parentWorld_);
}

void DynamicBone::MoveWithScene(const Vector3 &offset) {
    previous_ += offset, current_ += offset, origin_ += offset;
    parentWorld_.SetRow(3, parentWorld_.GetRow(3) + offset);
}

Matrix DynamicBone::Repeat(const Matrix &local) const {
    Matrix turned = Product(local, turn_);
    turned.SetRow(3, local.GetRow(3));
    return turned;
}

} // namespace kivo::world
