#pragma once

#include <BulletDynamics/Vehicle/btRaycastVehicle.h>

#include <vector>

namespace kivo::collision {

// Bullet's vehicle with another model of friction. In Bullet, rolling and sliding share one limit. Here each has its
// own, so that a wheel that spins or locks still holds the car in a curve. Bullet also assumes that the ground never
// moves. Here a raft or a lift carries the car along.
class RaycastVehicle final : public btRaycastVehicle {
public:
    // The largest impulses, relative to the force of the wheel's spring times the length of a substep.
    static constexpr float kForwardFrictionSlip = 21, kSideFrictionSlip = 10.5f;
    // The largest impulse that slows down a wheel without engine force and brake.
    static constexpr float kRollingFrictionImpulse = 0;

    RaycastVehicle(btRigidBody &chassis, btDynamicsWorld &world);

    // Resets all velocities, because the vehicle has been teleported.
    void ResetVelocities();
    // Returns the pose of a wheel on the chassis as it is shown, `seconds` after the last substep.
    const btTransform &PlaceShownWheel(int wheel, float seconds);

    void updateVehicle(btScalar seconds) override;
    void updateFriction(btScalar seconds) override;

private:
    // Ignores the chassis, and everything that the chassis passes through.
    class GroundFinder final : public btVehicleRaycaster {
    public:
        GroundFinder(const btRigidBody &chassis, btDynamicsWorld &world) : chassis_(chassis), world_(world) {}
        void *castRay(const btVector3 &from, const btVector3 &to, btVehicleRaycasterResult &result) override;

        std::vector<const btRigidBody *> grounds; // one for each ray; null if it hit nothing

    private:
        const btRigidBody &chassis_;
        btDynamicsWorld &world_;
    };
    // Velocities at the center of the chassis.
    struct Motion {
        btVector3 linear{0, 0, 0}, angular{0, 0, 0};
    };
    struct Grip {
        const btWheelInfo *wheel;
        btVector3 forward, side; // impulses
    };

    Motion GetMotionOf(const btRigidBody &ground) const;
    Motion FindCommonMotion() const;
    void AddToChassis(const Motion &motion, btScalar factor);
    Grip GetGrip(const btWheelInfo &wheel, const btRigidBody &ground, int wheelsOnGround, float seconds);

    GroundFinder finder_;
    float substep_ = 1;       // length of the last substep, in seconds
    Motion carrier_;          // of the body under all wheels in the last substep; 0 if there is none
    std::vector<Grip> grips_; // a member only to reuse its memory
};

} // namespace kivo::collision
