#include "engine/collision/ragdoll/Joints.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/ragdoll/RagdollConstructInfo.h"
#include "engine/common/log/LogOnce.h"

#include <BulletDynamics/ConstraintSolver/btConeTwistConstraint.h>
#include <BulletDynamics/ConstraintSolver/btHingeConstraint.h>
#include <BulletDynamics/ConstraintSolver/btPoint2PointConstraint.h>

namespace kivo::collision {

namespace {

constexpr float kHingeSoftness = 0.9f, kConeSoftness = 1, kBias = 0.3f, kRelaxation = 1;
constexpr float kMinArmLength = 1e-6f;

} // namespace

float GetHingeAngle(const btTransform &frameB) {
    const btVector3 body = frameB.inverse().getOrigin();
    return std::hypot(body.x(), body.y()) < kMinArmLength ? 0 : std::atan2(body.y() + 0.f, body.x()); // + 0: never -pi
}

btTransform AimConeFrame(const btTransform &frameB) {
    if (frameB.getOrigin().length() < kMinArmLength) return frameB;
    const btVector3 x = -frameB.getOrigin().normalized(), across = x.cross(frameB.getBasis().getColumn(1));
    if (across.length() < math3d::kTolerance) return frameB;
    const btVector3 z = across.normalized();
    return btTransform(btMatrix3x3(x, z.cross(x), z).transpose(), frameB.getOrigin());
}

std::unique_ptr<btTypedConstraint> MakeJoint(const ConstraintRecord &record, btRigidBody &a, btRigidBody &b,
                                             float scale, const char *file) {
    const btTransform frameA = ToPhysics(ToRotation(record.a.rotation), record.a.position * scale);
    const btTransform frameB = ToPhysics(ToRotation(record.b.rotation), record.b.position * scale);
    const Vector3 &limit = record.limit;
    if (record.type == "HingeConstraint") {
        auto hinge = std::make_unique<btHingeConstraint>(a, b, frameA, frameB, false);
        const float angle = GetHingeAngle(frameB);
        hinge->setLimit(limit.x + angle, limit.y + angle, kHingeSoftness, kBias, kRelaxation);
        return hinge;
    }
    if (record.type == "ConeConstraint") {
        auto cone = std::make_unique<btConeTwistConstraint>(a, b, frameA, AimConeFrame(frameB));
        cone->setLimit(limit.z / 2, limit.y / 2, limit.x / 2, kConeSoftness, kBias, kRelaxation);
        return cone;
    }
    if (record.type == "PointConstraint")
        return std::make_unique<btPoint2PointConstraint>(a, b, frameA.getOrigin(), frameB.getOrigin());
    common::LogErrorOnce("CreateRagdoll failed! invalid constraint type " + record.type + "! In " + file);
    return nullptr;
}

} // namespace kivo::collision
