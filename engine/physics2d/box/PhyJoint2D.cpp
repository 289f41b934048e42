#include "engine/physics2d/box/PhyJoint2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyObject2D.h"
#include "engine/physics2d/box/PhyScene2D.h"

#include <box2d/b2_distance_joint.h>
#include <box2d/b2_friction_joint.h>
#include <box2d/b2_prismatic_joint.h>
#include <box2d/b2_revolute_joint.h>

#include <algorithm>
#include <utility>

namespace kivo::physics2d {

namespace {

// More than the length of any spring, but finite, because Box2D divides the remaining length by the time of the step.
constexpr float kMaxSpringLength = 4 * kMaxCoordinate;

bool IsWithinLimits(const JointLimit &limit, const JointMotor &motor) {
    return IsWithin(limit.lower, kMaxCoordinate) && IsWithin(limit.upper, kMaxCoordinate) &&
           IsWithin(motor.speed, kMaxVelocity) && IsAmount(motor.strength, kMaxForce);
}

// Creates the Box2D joint for each kind. Returns null if a number is invalid.
struct JointMaker {
    template <class Def>
    Def Begin() const {
        Def def;
        def.bodyA = static_cast<PhyObject2D *>(common.a)->GetBody();
        def.bodyB = static_cast<PhyObject2D *>(common.b)->GetBody();
        def.collideConnected = common.collide;
        def.localAnchorA = ToBox(common.anchorA);
        def.localAnchorB = ToBox(common.anchorB);
        return def;
    }

    b2Joint *operator()(const DistanceJoint &joint) const {
        if (!IsAmount(joint.length, kMaxCoordinate) || !IsAmount(joint.frequency, 1e4f) ||
            !IsAmount(joint.dampingRatio, 1e4f))
            return nullptr;
        auto def = Begin<b2DistanceJointDef>();
        def.length = joint.length;
        def.minLength = joint.frequency > 0 ? 0 : joint.length;
        def.maxLength = joint.frequency > 0 ? kMaxSpringLength : joint.length;
        b2LinearStiffness(def.stiffness, def.damping, joint.frequency, joint.dampingRatio, def.bodyA, def.bodyB);
        return world.CreateJoint(&def);
    }

    b2Joint *operator()(const RevoluteJoint &joint) const {
        if (!IsWithin(joint.referenceAngle, kMaxFactor) || !IsWithinLimits(joint.limit, joint.motor)) return nullptr;
        auto def = Begin<b2RevoluteJointDef>();
        def.referenceAngle = joint.referenceAngle;
        def.enableLimit = joint.limit.isOn;
        def.lowerAngle = joint.limit.lower;
        def.upperAngle = joint.limit.upper;
        def.enableMotor = joint.motor.isOn;
        def.motorSpeed = joint.motor.speed;
        def.maxMotorTorque = joint.motor.strength;
        return world.CreateJoint(&def);
    }

    b2Joint *operator()(const FrictionJoint &joint) const {
        if (!IsAmount(joint.maxForce, kMaxForce) || !IsAmount(joint.maxTorque, kMaxForce)) return nullptr;
        auto def = Begin<b2FrictionJointDef>();
        def.maxForce = joint.maxForce;
        def.maxTorque = joint.maxTorque;
        return world.CreateJoint(&def);
    }

    b2Joint *operator()(const PrismaticJoint &joint) const {
        const bool hasAxis = IsWithin(joint.axis, kMaxCoordinate) && ToBox(joint.axis).Length() > b2_epsilon;
        if (!hasAxis || !IsWithin(joint.referenceAngle, kMaxFactor) || !IsWithinLimits(joint.limit, joint.motor) ||
            joint.limit.lower > joint.limit.upper)
            return nullptr;
        auto def = Begin<b2PrismaticJointDef>();
        def.localAxisA = ToBox(joint.axis);
        def.referenceAngle = joint.referenceAngle;
        def.enableLimit = joint.limit.isOn;
        def.lowerTranslation = joint.limit.lower;
        def.upperTranslation = joint.limit.upper;
        // If the limits are nearly equal, Box2D holds the translation at 0, whatever the limits are. So keep them
        // apart.
        const float room = std::max(b2_linearSlop, std::abs(joint.limit.upper) * 1e-6f) * 1.01f;
        if (joint.limit.upper - joint.limit.lower < 2 * room) {
            def.lowerTranslation -= room;
            def.upperTranslation += room;
        }
        def.enableMotor = joint.motor.isOn;
        def.motorSpeed = joint.motor.speed;
        def.maxMotorForce = joint.motor.strength;
        // Box2D corrects the position of the second body. If that one cannot move, the correction diverges several
        // times as often.
        if (def.bodyA->GetType() == b2_dynamicBody && def.bodyB->GetType() != b2_dynamicBody) {
            std::swap(def.bodyA, def.bodyB);
            std::swap(def.localAnchorA, def.localAnchorB);
            def.localAxisA = -b2Mul(b2Rot(-joint.referenceAngle), def.localAxisA);
            def.referenceAngle = -joint.referenceAngle;
        }
        return world.CreateJoint(&def);
    }

    b2World &world;
    const JointDef &common;
};

} // namespace

std::unique_ptr<PhyJoint2D> PhyJoint2D::Create(PhyScene2D &scene, const JointDef &def) {
    if (!IsWithin(def.anchorA, kMaxShapeSize) || !IsWithin(def.anchorB, kMaxShapeSize)) return nullptr;
    auto joint = std::make_unique<PhyJoint2D>(scene, def);
    return joint->Make() ? std::move(joint) : nullptr;
}

bool PhyJoint2D::Make() {
    joint_ = std::visit(JointMaker{scene_.GetWorld(), def_}, def_.kind);
    if (!joint_) return false;
    joint_->GetUserData().pointer = reinterpret_cast<uintptr_t>(this);
    joint_->GetBodyA()->SetAwake(true);
    joint_->GetBodyB()->SetAwake(true);
    return true;
}

void PhyJoint2D::Recreate() {
    scene_.GetWorld().DestroyJoint(joint_);
    Make();
}

float PhyJoint2D::GetStrain() const {
    const auto beyond = [](float value, float lower, float upper) {
        return std::abs(value - std::clamp(value, lower, upper));
    };
    const b2Body &a = *joint_->GetBodyA(), &b = *joint_->GetBodyB();
    const b2Vec2 displacement = joint_->GetAnchorB() - joint_->GetAnchorA();
    switch (joint_->GetType()) {
    case e_revoluteJoint:
        return displacement.Length();
    case e_distanceJoint: {
        const auto &rod = static_cast<const b2DistanceJoint &>(*joint_);
        return beyond(displacement.Length(), rod.GetMinLength(), rod.GetMaxLength());
    }
    case e_prismaticJoint: {
        const auto &rail = static_cast<const b2PrismaticJoint &>(*joint_);
        const b2Vec2 axis = a.GetWorldVector(rail.GetLocalAxisA());
        const float past = beyond(b2Dot(axis, displacement), rail.GetLowerLimit(), rail.GetUpperLimit());
        return std::abs(b2Cross(axis, displacement)) +
               std::abs(b.GetAngle() - a.GetAngle() - rail.GetReferenceAngle()) + (rail.IsLimitEnabled() ? past : 0);
    }
    default:
        return 0;
    }
}

void PhyJoint2D::Break() {
    constexpr const char *names[] = {"distance", "revolute", "friction", "prismatic"};
    const Vector2 position = (def_.b->GetBodyType() == BodyType::Dynamic ? def_.b : def_.a)->GetPosition();
    common::LogWarning("Joints contradict each other: the %s joint of the objects %u and %u, at (%g, %g), has ended",
                       names[def_.kind.index()], def_.a->GetId(), def_.b->GetId(), position.x, position.y);
    Destroy();
}

PhyJoint2D *PhyJoint2D::Of(b2Joint &joint) { return reinterpret_cast<PhyJoint2D *>(joint.GetUserData().pointer); }

void PhyJoint2D::DetachJoint(b2Joint &joint) {
    if (PhyJoint2D *owner = Of(joint)) owner->joint_ = nullptr;
    joint.GetUserData().pointer = 0;
}

bool PhyJoint2D::Destroy() {
    b2Joint *joint = joint_;
    if (!joint) return false;
    DetachJoint(*joint);
    scene_.DestroyJoint(*joint);
    return true;
}

} // namespace kivo::physics2d
