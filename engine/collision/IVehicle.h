#pragma once

#include "engine/world/space/ISpaceObject.h"

#include <memory>

namespace kivo::collision {

// A rigid chassis on sprung wheels that find the ground with rays. While it is active, it moves its model's node and
// the objects of its wheels. Wheels can be added once the vehicle has been switched on or off in a scene with a
// collision scene. They are lost when it moves to another scene. Positions are in the chassis' own space, whose z axis
// is the reverse of the model's. An invalid wheel index is logged, and values that are not finite are ignored. Main
// thread only.
class IVehicle : public world::ISpaceObject::IPhysicsListener {
public:
    struct Wheel {
        float radius = 0;
        float restLength = 0; // length of the spring without a load
        bool isFront = false;
    };

    IVehicle *AsVehicle() final { return this; }

    // `up` must be one of the three axes. The default is z, although the wheels always hang down along y.
    virtual void SetCoordinate(const math3d::Vector3 &up) = 0;
    // `object` moves with the wheel for as long as it stays on its current node. It may be null.
    virtual bool AddWheel(world::ISpaceObject *object, const math3d::Vector3 &connectionPoint, const Wheel &wheel) = 0;
    virtual bool AddWheelAtBone(world::ISpaceObject *object, const char *boneName, const Wheel &wheel) = 0;
    virtual int GetNumWheels() const = 0;

    virtual void ApplyEngineForce(float force, int wheel) = 0;
    // `brake` is the largest braking impulse per substep. It has no effect while the wheel has an engine force.
    virtual void SetBrake(float brake, int wheel) = 0;
    virtual void SetSteeringValue(float degrees, int wheel) = 0;
    virtual float GetSteeringValue(int wheel) const = 0; // radians
    virtual void SetPitchControl(float pitch) = 0;
    virtual void ResetSuspension() = 0;

    virtual float GetCurrentSpeedKmHour() const = 0;
    // In physics space, whose z axis is the reverse of the world's.
    virtual math3d::Vector3 GetForwardVector() const = 0;

    // Expires when the vehicle is destroyed.
    virtual std::weak_ptr<IVehicle> GetWeakLink() = 0;

protected:
    ~IVehicle() = default;
};

} // namespace kivo::collision
