#include "engine/physics2d/box/PhyJoint2D.h"

#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyObject2D.h"
#include "engine/physics2d/box/PhyScene2D.h"

#include <box2d/b2_distance_joint.h>
#include <box2d/b2_friction_joint.h>
#include <box2d/b2_prismatic_joint.h>
#include <box2d/b2_revolute_joint.h>

#include <utility>

namespace kivo::physics2d {

namespace {

bool IsWithinLimits(const JointLimit &limit, const JointMotor &motor) {
    return IsWithin(limit.lower, kFarthest) && IsWithin(limit.upper, kFarthest) && IsWithin(motor.speed, kFastest) &&
           IsAmount(motor.strength, kStrongest);
}

// For each kind of joint: null for numbers that cannot hold.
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
        if (!IsAmount(joint.length, kFarthest) || !IsAmount(joint.frequency, 1e4f) ||
            !IsAmount(joint.dampingRatio, 1e4f))
            return nullptr;
        auto def = Begin<b2DistanceJointDef>();
        def.length = joint.length;
        b2LinearStiffness(def.stiffness, def.damping, joint.frequency, joint.dampingRatio, def.bodyA, def.bodyB);
        if (def.stiffness == 0) def.minLength = def.maxLength = joint.length; // else it would hold nothing
        return world.CreateJoint(&def);
    }

    b2Joint *operator()(const RevoluteJoint &joint) const {
        if (!IsWithin(joint.referenceAngle, kLargestFactor) || !IsWithinLimits(joint.limit, joint.motor))
            return nullptr;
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
        if (!IsAmount(joint.maxForce, kStrongest) || !IsAmount(joint.maxTorque, kStrongest)) return nullptr;
        auto def = Begin<b2FrictionJointDef>();
        def.maxForce = joint.maxForce;
        def.maxTorque = joint.maxTorque;
        return world.CreateJoint(&def);
    }

    b2Joint *operator()(const PrismaticJoint &joint) const {
        const bool hasAxis = IsWithin(joint.axis, kFarthest) && ToBox(joint.axis).Length() > b2_epsilon;
        if (!hasAxis || !IsWithin(joint.referenceAngle, kLargestFactor) || !IsWithinLimits(joint.limit, joint.motor) ||
            joint.limit.lower > joint.limit.upper)
            return nullptr;
        auto def = Begin<b2PrismaticJointDef>();
        def.localAxisA = ToBox(joint.axis);
        def.referenceAngle = joint.referenceAngle;
        def.enableLimit = joint.limit.isOn;
        def.lowerTranslation = joint.limit.lower;
        def.upperTranslation = joint.limit.upper;
        def.enableMotor = joint.motor.isOn;
        def.motorSpeed = joint.motor.speed;
        def.maxMotorForce = joint.motor.strength;
        return world.CreateJoint(&def);
    }

    b2World &world;
    const JointDef &common;
};

} // namespace

std::unique_ptr<PhyJoint2D> PhyJoint2D::Create(PhyScene2D &scene, const JointDef &def) {
    if (!IsWithin(def.anchorA, kLargestShape) || !IsWithin(def.anchorB, kLargestShape)) return nullptr;
    b2Joint *joint = std::visit(JointMaker{scene.GetWorld(), def}, def.kind);
    return joint ? std::make_unique<PhyJoint2D>(scene, *joint) : nullptr;
}

PhyJoint2D::PhyJoint2D(PhyScene2D &scene, b2Joint &joint) : scene_(scene), joint_(&joint) {
    joint.GetUserData().pointer = reinterpret_cast<uintptr_t>(this);
}

void PhyJoint2D::Forget(b2Joint &joint) {
    if (auto *owner = reinterpret_cast<PhyJoint2D *>(std::exchange(joint.GetUserData().pointer, 0)))
        owner->joint_ = nullptr;
}

bool PhyJoint2D::Destroy() {
    b2Joint *joint = joint_;
    if (!joint) return false;
    Forget(*joint);
    scene_.DestroyJoint(*joint);
    return true;
}

} // namespace kivo::physics2d
