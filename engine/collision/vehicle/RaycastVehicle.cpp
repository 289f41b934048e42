#include "engine/collision/vehicle/RaycastVehicle.h"

#include <BulletDynamics/ConstraintSolver/btContactConstraint.h>

namespace kivo::collision {

namespace {

btRigidBody *GetGround(const btWheelInfo &wheel) {
    return static_cast<btRigidBody *>(wheel.m_raycastInfo.m_groundObject);
}

float Limit(float value, float most) { return std::clamp(value, -std::abs(most), std::abs(most)); }

// What would stop the chassis along the direction at that point.
float GetStoppingImpulse(const btRigidBody &chassis, const btRigidBody &ground, const btVector3 &point,
                         const btVector3 &direction) {
    const btVector3 velocity = chassis.getVelocityInLocalPoint(point - chassis.getCenterOfMassPosition()) -
                               ground.getVelocityInLocalPoint(point - ground.getCenterOfMassPosition());
    const float yield =
        chassis.computeImpulseDenominator(point, direction) + ground.computeImpulseDenominator(point, direction);
    return -direction.dot(velocity) / yield;
}

} // namespace

RaycastVehicle::RaycastVehicle(btRigidBody &chassis, btDynamicsWorld &world)
    : btRaycastVehicle({}, &chassis, &raycaster_), raycaster_(&world) {}

RaycastVehicle::Grip RaycastVehicle::GetGrip(const btWheelInfo &wheel, int wheelsOnGround, float seconds) {
    btRigidBody &chassis = *getRigidBody(), &ground = *GetGround(wheel);
    const btVector3 &normal = wheel.m_raycastInfo.m_contactNormalWS, &point = wheel.m_raycastInfo.m_contactPointWS;
    btVector3 axle = -wheel.m_worldTransform.getBasis().getColumn(getRightAxis());
    axle = (axle - normal * axle.dot(normal)).safeNormalize();
    const btVector3 forward = normal.cross(axle).safeNormalize();

    float side = 0, rolling = wheel.m_engineForce * seconds;
    resolveSingleBilateral(chassis, point, ground, point, 0, axle, side, seconds);
    if (wheel.m_engineForce == 0)
        rolling = Limit(GetStoppingImpulse(chassis, ground, point, forward) / float(wheelsOnGround),
                        wheel.m_brake != 0 ? wheel.m_brake : kRollingFrictionImpulse);
    const float load = wheel.m_wheelsSuspensionForce * seconds;
    return {&wheel, forward * Limit(rolling, kForwardFrictionSlip * load),
            axle * Limit(side, kSideFrictionSlip * load)};
}

// All impulses are found before any is applied. Hot.
void RaycastVehicle::updateFriction(btScalar seconds) {
    btRigidBody &chassis = *getRigidBody();
    if (chassis.getInvMass() == 0) return;
    int wheelsOnGround = 0;
    for (int i = 0; i < getNumWheels(); ++i) wheelsOnGround += GetGround(m_wheelInfo[i]) != nullptr;
    grips_.clear();
    for (int i = 0; i < getNumWheels(); ++i)
        if (GetGround(m_wheelInfo[i])) grips_.push_back(GetGrip(m_wheelInfo[i], wheelsOnGround, seconds));

    const btVector3 up = chassis.getCenterOfMassTransform().getBasis().getColumn(getUpAxis());
    for (const auto &[wheel, forward, side] : grips_) {
        const btVector3 &point = wheel->m_raycastInfo.m_contactPointWS;
        const btVector3 arm = point - chassis.getCenterOfMassPosition();
        chassis.applyImpulse(forward, arm);
        // Nearer to the height of the centre than the ground is, or every curve would roll it over.
        chassis.applyImpulse(side, arm - up * (up.dot(arm) * (1 - wheel->m_rollInfluence)));
        btRigidBody &ground = *GetGround(*wheel);
        ground.applyImpulse(-side, point - ground.getCenterOfMassPosition());
    }
}

} // namespace kivo::collision
