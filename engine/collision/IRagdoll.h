#pragma once

#include "engine/world/space/ISpaceObject.h"

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::collision {

// A ragdoll's description, read once for all models of a file.
class IRagdollConstructInfo {
public:
    virtual void Release() = 0;
    // Replaces the names of all sounds by those in `element`, which has the structure of a ragdoll's description.
    virtual void ReloadSounds(const utils::XmlDoc &element) = 0;

protected:
    ~IRagdollConstructInfo() = default;
};

// Rigid bodies on a model's bones, connected by joints. While the ragdoll is active, the bodies move the bones. Main
// thread only. Values that are not finite are ignored.
class IRagdoll : public world::ISpaceObject::IPhysicsListener {
public:
    // Returns null if the object has no physics, or is a vehicle.
    static IRagdoll *Of(const world::ISpaceObject &object) {
        IPhysicsListener *listener = object.GetPhysicsListener();
        return listener ? listener->AsRagdoll() : nullptr;
    }
    IRagdoll *AsRagdoll() final { return this; }

    // Moves the bodies to their bones, and wakes them.
    virtual void ResetToBones() = 0;
    // Hides the bones of all bodies that can move, with everything attached to them, by moving them out of sight.
    virtual void ClearBoneMatrices() = 0;

    // --- Pins. They are removed when the ragdoll is deactivated

    // Pins a point of the bone to its current position in the world. `transform` is in the bone's space. The bone can
    // still rotate within the limits, in radians. Returns the pin's index, or -1 if the bone has no body or the ragdoll
    // is not simulated.
    virtual int AddBoneConstraint(int bone, const math3d::Matrix &transform, const math3d::Vector3 &angularLower,
                                  const math3d::Vector3 &angularUpper) = 0;
    // The same, but the bone can rotate freely.
    virtual int AddBoneConstraint(int bone, const math3d::Vector3 &position) = 0;
    // The indices of later pins decrease by 1. Always returns false.
    virtual bool RemoveBoneConstraint(int index) = 0;
    // Moves a pin to `target`, in world space. Returns false if there is no such pin.
    virtual bool SetBoneConstraintTarget(int index, const math3d::Matrix &target) = 0;

    // --- Actions

    // Gives each body this direction, a random speed of 0.25 to 2.5 times the length of `velocity`, and a random spin.
    virtual void ApplyLinearVelocity(const math3d::Vector3 &velocity) = 0;
    // Pushes the body with the most joints. Its neighbors, and bodies without joints, are taken along.
    virtual void ApplyImpulse(const math3d::Vector3 &impulse) = 0;
    // An explosion at the start of the next step, which affects only this ragdoll.
    virtual void Explode(const math3d::Vector3 &center, float radius, float impulse) = 0;
    // Stays in effect until it is set again, even if the ragdoll is deactivated in between.
    virtual void SetGravityScale(float scale) = 0;
    virtual void SetDamping(float linear, float angular) = 0;
    // Returns the node's position if no body has a mass.
    virtual math3d::Vector3 GetCenterOfMass() const = 0;

    // StartRecord records the pose in each update of the scene. Rewind plays the recording backwards, and uses it up.
    virtual void StartRecord(float seconds) = 0;
    virtual void Rewind() = 0;
    virtual void StopRecorder() = 0;

    virtual void ReloadSounds(const utils::XmlDoc &element) = 0;

protected:
    ~IRagdoll() = default;
};

} // namespace kivo::collision
