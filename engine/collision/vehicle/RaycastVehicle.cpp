#include "engine/collision/vehicle/RaycastVehicle.h"

#include "engine/collision/scene/BroadphaseBox.h"
#include "engine/collision/scene/RayTest.h"

#include <BulletDynamics/Dynamics/btDynamicsWorld.h>

#include <algorithm>

namespace kivo::collision {

namespace {

constexpr float kFreeSpin = 0.99f;   // Bullet multiplies a wheel's spin by this after each substep
constexpr float kSideDamping = 0.2f; // share of the impulse against sliding that each wheel applies

float Limit(float value, float most) { return std::clamp(value, -std::abs(most), std::abs(most)); }

} // namespace

RaycastVehicle::RaycastVehicle(btRigidBody &chassis, btDynamicsWorld &world)
    : btRaycastVehicle({}, &chassis, &finder_), finder_(chassis, world) {}

void RaycastVehicle::ResetVelocities() {
    getRigidBody()->setLinearVelocity({0, 0, 0});
    getRigidBody()->setAngularVelocity({0, 0, 0});
    carrier_ = {};
    for (int i = 0; i < getNumWheels(); ++i) m_wheelInfo[i].m_deltaRotation = 0;
}

const btTransform &RaycastVehicle::PlaceShownWheel(int index, float seconds) {
    btWheelInfo &wheel = m_wheelInfo[index];
    const btScalar rotation = wheel.m_rotation, length = wheel.m_raycastInfo.m_suspensionLength;
    wheel.m_rotation += wheel.m_deltaRotation / kFreeSpin * seconds / substep_;
    wheel.m_raycastInfo.m_suspensionLength += wheel.m_suspensionRelativeVelocity * seconds;
    updateWheelTransform(index, true);
    wheel.m_rotation = rotation;
    wheel.m_raycastInfo.m_suspensionLength = length;
    return wheel.m_worldTransform;
}

// --- Substep (hot path)

void *RaycastVehicle::GroundFinder::castRay(const btVector3 &from, const btVector3 &to,
                                            btVehicleRaycasterResult &result) {
    struct Callback final : btCollisionWorld::ClosestRayResultCallback {
        using ClosestRayResultCallback::ClosestRayResultCallback;
        bool needsCollision(btBroadphaseProxy *proxy) const override {
            const auto *body = static_cast<const btCollisionObject *>(proxy->m_clientObject);
            return ClosestRayResultCallback::needsCollision(proxy) && body != chassis && body->hasContactResponse() &&
                   dispatcher->needsCollision(chassis, body);
        }
        const btRigidBody *chassis = nullptr;
        btDispatcher *dispatcher = nullptr;
    } callback(from, to);
    callback.chassis = &chassis_;
    callback.dispatcher = world_.getDispatcher();
    ForEachAlongSweep(world_, from, to, {0, 0, 0}, {0, 0, 0}, [&](btCollisionObject &body) {
        if (callback.needsCollision(body.getBroadphaseHandle()))
            TestRay(from, to, body, body.getWorldTransform(), callback);
    });
    const btRigidBody *ground = callback.hasHit() ? btRigidBody::upcast(callback.m_collisionObject) : nullptr;
    grounds.push_back(ground);
    if (!ground) return nullptr;
    result.m_hitPointInWorld = callback.m_hitPointWorld;
    result.m_hitNormalInWorld = callback.m_hitNormalWorld.normalized();
    result.m_distFraction = callback.m_closestHitFraction;
    return const_cast<btRigidBody *>(ground);
}

RaycastVehicle::Motion RaycastVehicle::GetMotionOf(const btRigidBody &ground) const {
    if (ground.isStaticObject()) return {};
    const btVector3 arm = getRigidBody()->getCenterOfMassPosition() - ground.getCenterOfMassPosition();
    return {ground.getVelocityInLocalPoint(arm), ground.getAngularVelocity()};
}

RaycastVehicle::Motion RaycastVehicle::FindCommonMotion() const {
    const btRigidBody *common = nullptr;
    for (const btRigidBody *ground : finder_.grounds) {
        if (common && ground && ground != common) return {};
        if (ground) common = ground;
    }
    return common ? GetMotionOf(*common) : Motion();
}

void RaycastVehicle::AddToChassis(const Motion &motion, btScalar factor) {
    btRigidBody &chassis = *getRigidBody();
    chassis.setLinearVelocity(chassis.getLinearVelocity() + motion.linear * factor);
    chassis.setAngularVelocity(chassis.getAngularVelocity() + motion.angular * factor);
}

// Simulates the springs, the friction, and the rotation of the wheels relative to the ground that carries the car. So
// the velocity of that ground is subtracted first, and added again afterwards.
void RaycastVehicle::updateVehicle(btScalar seconds) {
    substep_ = seconds;
    finder_.grounds.clear();
    AddToChassis(carrier_, -1);
    btRaycastVehicle::updateVehicle(seconds);
    // Bullet adds up the rotation of each wheel. After hours of driving, a float would be too large for the steps of a
    // slow wheel.
    for (int i = 0; i < getNumWheels(); ++i)
        m_wheelInfo[i].m_rotation = std::fmod(m_wheelInfo[i].m_rotation, SIMD_2_PI);
    AddToChassis(carrier_, 1);
    carrier_ = FindCommonMotion();
    // Otherwise Bullet would extrapolate the chassis as if none of this had pushed it.
    btRigidBody &chassis = *getRigidBody();
    chassis.setInterpolationLinearVelocity(chassis.getLinearVelocity() + chassis.getGravity() * seconds);
    chassis.setInterpolationAngularVelocity(chassis.getAngularVelocity());
}

RaycastVehicle::Grip RaycastVehicle::GetGrip(const btWheelInfo &wheel, const btRigidBody &ground, int wheelsOnGround,
                                             float seconds) {
    const btRigidBody &chassis = *getRigidBody();
    const btVector3 &normal = wheel.m_raycastInfo.m_contactNormalWS, &point = wheel.m_raycastInfo.m_contactPointWS;
    btVector3 axle = -wheel.m_worldTransform.getBasis().getColumn(getRightAxis());
    axle = (axle - normal * axle.dot(normal)).safeNormalize();
    const btVector3 forward = normal.cross(axle).safeNormalize();

    const Motion motion = GetMotionOf(ground);
    const btVector3 arm = point - chassis.getCenterOfMassPosition();
    const btVector3 slip = chassis.getVelocityInLocalPoint(arm) - (motion.linear - carrier_.linear) -
                           (motion.angular - carrier_.angular).cross(arm);
    const auto getStoppingImpulse = [&](const btVector3 &direction) {
        return -direction.dot(slip) / chassis.computeImpulseDenominator(point, direction);
    };
    float rolling = wheel.m_engineForce * seconds;
    if (wheel.m_engineForce == 0)
        rolling = Limit(getStoppingImpulse(forward) / float(wheelsOnGround),
                        wheel.m_brake != 0 ? wheel.m_brake : kRollingFrictionImpulse);
    const float load = wheel.m_wheelsSuspensionForce * seconds;
    return {&wheel, forward * Limit(rolling, kForwardFrictionSlip * load),
            axle * Limit(kSideDamping * getStoppingImpulse(axle), kSideFrictionSlip * load)};
}

// Finds all impulses before it applies any.
void RaycastVehicle::updateFriction(btScalar seconds) {
    btRigidBody &chassis = *getRigidBody();
    if (chassis.getInvMass() == 0) return;
    const std::vector<const btRigidBody *> &grounds = finder_.grounds;
    const int wheelsOnGround = getNumWheels() - int(std::ranges::count(grounds, nullptr));
    grips_.clear();
    for (int i = 0; i < getNumWheels(); ++i)
        if (const btRigidBody *ground = grounds[size_t(i)])
            grips_.push_back(GetGrip(m_wheelInfo[i], *ground, wheelsOnGround, seconds));

    const btVector3 up = chassis.getCenterOfMassTransform().getBasis().getColumn(getUpAxis());
    for (const auto &[wheel, forward, side] : grips_) {
        const btVector3 arm = wheel->m_raycastInfo.m_contactPointWS - chassis.getCenterOfMassPosition();
        chassis.applyImpulse(forward, arm);
        // Push above the ground, closer to the height of the center of mass. Otherwise the car would roll over in every
        // curve.
        chassis.applyImpulse(side, arm - up * (up.dot(arm) * (1 - wheel->m_rollInfluence)));
    }
}

} // namespace kivo::collision
