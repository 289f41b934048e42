#pragma once

#include <BulletDynamics/Vehicle/btRaycastVehicle.h>

#include <vector>

namespace kivo::collision {

// Bullet's vehicle with the engine's rule of friction. Bullet shares one grip between rolling and sliding; here each
// has a limit of its own, so that a wheel that spins or locks still holds the curve.
class RaycastVehicle final : public btRaycastVehicle {
public:
    // Times the force of the wheel's spring and the length of a substep: the largest impulses.
    static constexpr float kForwardFrictionSlip = 21, kSideFrictionSlip = 10.5f;
    // The largest that holds back a wheel without engine and brake.
    static constexpr float kRollingFrictionImpulse = 0;

    RaycastVehicle(btRigidBody &chassis, btDynamicsWorld &world);

    void updateFriction(btScalar seconds) override;

private:
    struct Grip {
        const btWheelInfo *wheel;
        btVector3 forward, side; // impulses
    };

    Grip GetGrip(const btWheelInfo &wheel, int wheelsOnGround, float seconds);

    btDefaultVehicleRaycaster raycaster_;
    std::vector<Grip> grips_; // only for its room
};

} // namespace kivo::collision
