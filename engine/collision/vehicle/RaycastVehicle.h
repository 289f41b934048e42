#pragma once

#include <BulletDynamics/Vehicle/btRaycastVehicle.h>

#include <vector>

namespace kivo::collision {

// Bullet's vehicle with the engine's rule of friction. Bullet shares one grip between rolling and sliding; here each
// has a limit of its own, so that a wheel that spins or locks still holds the curve. And Bullet takes all ground for
// fixed; here a raft or a lift takes along what stands on it.
class RaycastVehicle final : public btRaycastVehicle {
public:
    // Times the force of the wheel's spring and the length of a substep: the largest impulses.
    static constexpr float kForwardFrictionSlip = 21, kSideFrictionSlip = 10.5f;
    // The largest that holds back a wheel without engine and brake.
    static constexpr float kRollingFrictionImpulse = 0;

    RaycastVehicle(btRigidBody &chassis, btDynamicsWorld &world);

    // Whatever it has done: it has been put somewhere.
    void StandStill();
    // On the chassis as that is shown, so many seconds after the last substep.
    const btTransform &PlaceShownWheel(int wheel, float seconds);

    void updateVehicle(btScalar seconds) override;
    void updateFriction(btScalar seconds) override;

private:
    // Finds no chassis, and nothing that the chassis passes through.
    class GroundFinder final : public btVehicleRaycaster {
    public:
        GroundFinder(const btRigidBody &chassis, btDynamicsWorld &world) : chassis_(chassis), world_(world) {}
        void *castRay(const btVector3 &from, const btVector3 &to, btVehicleRaycasterResult &result) override;

        std::vector<const btRigidBody *> grounds; // null for a ray that has met none

    private:
        const btRigidBody &chassis_;
        btDynamicsWorld &world_;
    };
    // As seen from the chassis' centre.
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
    float substep_ = 1;       // the length of the last one, in seconds
    Motion carrier_;          // of what all wheels stood on in the last substep
    std::vector<Grip> grips_; // only for its room
};

} // namespace kivo::collision
