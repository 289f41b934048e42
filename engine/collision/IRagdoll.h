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
    // Takes the names of all sounds from an element of the same structure.
    virtual void ReloadSounds(const utils::XmlDoc &element) = 0;

protected:
    ~IRagdollConstructInfo() = default;
};

// Rigid bodies on a model's bones, and joints between them; while it is active they move the bones. Main thread only. A
// value that is not finite is ignored.
class IRagdoll : public world::ISpaceObject::IPhysicsListener {
public:
    // Null for an object whose physics is none, or a vehicle.
    static IRagdoll *Of(const world::ISpaceObject &object) {
        IPhysicsListener *listener = object.GetPhysicsListener();
        return listener ? listener->AsRagdoll() : nullptr;
    }
    IRagdoll *AsRagdoll() final { return this; }

    // The bodies go to where their bones are, and wake.
    virtual void ResetToBones() = 0;
    // The bones of the bodies that can move go out of sight, with all that they carry.
    virtual void ClearBoneMatrices() = 0;

    // --- Pins, which last until it is switched off

    // Holds a place of the bone, given in its frame, where that is now; it may turn within the limits (radians). The
    // pin's index, or -1 for a bone without a body and for a ragdoll that is not simulated.
    virtual int AddBoneConstraint(int bone, const math3d::Matrix &place, const math3d::Vector3 &angularLower,
                                  const math3d::Vector3 &angularUpper) = 0;
    // It turns freely.
    virtual int AddBoneConstraint(int bone, const math3d::Vector3 &place) = 0;
    // Later pins move up. Always false.
    virtual bool RemoveBoneConstraint(int index) = 0;
    // In the world. False when there is no such pin.
    virtual bool SetBoneConstraintTarget(int index, const math3d::Matrix &target) = 0;

    // --- Actions

    // Each body flies that way at 0.25 to 2.5 times the speed, and spins.
    virtual void ApplyLinearVelocity(const math3d::Vector3 &velocity) = 0;
    // On the body with the most joints; its neighbours, and bodies without a joint, go along.
    virtual void ApplyImpulse(const math3d::Vector3 &impulse) = 0;
    // For this ragdoll alone, at the start of the next step.
    virtual void Explode(const math3d::Vector3 &center, float radius, float impulse) = 0;
    // Until it is next switched on.
    virtual void SetGravityScale(float scale) = 0;
    virtual void SetDamping(float linear, float angular) = 0;
    // Without mass, the node's position.
    virtual math3d::Vector3 GetCenterOfMass() const = 0;

    // A snapshot for each update of the scene; rewinding shows them in reverse and uses them up.
    virtual void StartRecord(float seconds) = 0;
    virtual void Rewind() = 0;
    virtual void StopRecorder() = 0;

    virtual void ReloadSounds(const utils::XmlDoc &element) = 0;

protected:
    ~IRagdoll() = default;
};

} // namespace kivo::collision
