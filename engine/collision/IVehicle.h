#pragma once

#include "engine/world/space/ISpaceObject.h"

#include <memory>

namespace kivo::collision {

// A rigid chassis on sprung wheels that feel for the ground with rays; while it is active it moves its model's node and
// the wheels' objects. It has wheels only once it has been switched on or off in a scene with a collision scene, and
// loses them in another. Places are in the chassis' own frame, whose z is the reverse of the model's. A wheel that
// there is not is logged; a value that is not finite is ignored. Main thread only.
class IVehicle : public world::ISpaceObject::IPhysicsListener {
public:
    struct Wheel {
        float radius = 0;
        float restLength = 0; // of its spring
        bool isFront = false;
    };

    IVehicle *AsVehicle() final { return this; }

    // One of the three axes; it is z until it is set, though wheels always hang down y.
    virtual void SetCoordinate(const math3d::Vector3 &up) = 0;
    // The object, which may be null, is moved for as long as it stays on its node.
    virtual bool AddWheel(world::ISpaceObject *object, const math3d::Vector3 &connectionPoint, const Wheel &wheel) = 0;
    virtual bool AddWheelAtBone(world::ISpaceObject *object, const char *boneName, const Wheel &wheel) = 0;
    virtual int GetNumWheels() const = 0;

    virtual void ApplyEngineForce(float force, int wheel) = 0;
    // The largest impulse of a substep; it counts while the wheel has no engine force.
    virtual void SetBrake(float brake, int wheel) = 0;
    virtual void SetSteeringValue(float degrees, int wheel) = 0;
    virtual float GetSteeringValue(int wheel) const = 0; // radians
    virtual void SetPitchControl(float pitch) = 0;
    virtual void ResetSuspension() = 0;

    virtual float GetCurrentSpeedKmHour() const = 0;
    // In the physics' space, whose z is the reverse of the world's.
    virtual math3d::Vector3 GetForwardVector() const = 0;

    // For whoever wants to know of its end.
    virtual std::weak_ptr<IVehicle> GetWeakLink() = 0;

protected:
    ~IVehicle() = default;
};

} // namespace kivo::collision
