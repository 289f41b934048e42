#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <span>

namespace kivo::python {
class ScriptLink;
}
namespace kivo::world {
class ISpaceObject;
}

namespace kivo::collision {

class ISceneCol;

// Bits of an object's flags. Scripts use the same numbers.
struct ColFlag {
    static constexpr int kStatic = 1, kKinematic = 2;
};

// A rigid body with its shape. Initially it is static and at the origin. It is reference-counted: its creator has the
// first reference, and the scene that it is in has another. Any one thread may create it and set it up. Once it has
// been in a scene, only the main thread may use it. Values that are not finite are ignored.
class IColObject {
public:
    virtual int AddRef() = 0;
    virtual void Release() = 0;

    // Setting the position or rotation outside a scene also resets the velocity.
    virtual void SetPosition(const math3d::Vector3 &position) = 0;
    virtual math3d::Vector3 GetPosition() const = 0;
    virtual void SetRotation(const math3d::Matrix3 &rotation) = 0;
    virtual math3d::Matrix3 GetRotation() const = 0;
    virtual void ForceUpdate() = 0;

    // Queries filter objects by mask and group. If you set them while the object is in a scene, they also decide what
    // it collides with.
    virtual void SetMask(uint16_t mask) = 0;
    virtual uint16_t GetMask() const = 0;
    virtual void SetGroup(uint16_t group) = 0;
    virtual uint16_t GetGroup() const = 0;

    // 0 makes it static.
    virtual void SetMass(float mass) = 0;
    virtual float GetMass() const = 0;
    virtual void SetFlags(int flags) = 0;
    virtual int GetFlags() const = 0;

    // In units and radians per second. Only bodies that are neither static nor kinematic accept a velocity. For a
    // kinematic body, the getters return the velocity at which it is being moved.
    virtual void SetLinearVelocity(const math3d::Vector3 &velocity) = 0;
    virtual math3d::Vector3 GetLinearVelocity() const = 0;
    virtual void SetAngularVelocity(const math3d::Vector3 &velocity) = 0;
    virtual math3d::Vector3 GetAngularVelocity() const = 0;

    // The object's transform relative to the bone that a model binds it to. It is only stored here, for the model.
    virtual void SetBoneMatrix(const math3d::Matrix &matrix) = 0;
    virtual const math3d::Matrix &GetBoneMatrix() const = 0;
    // The models that this object follows. It does not collide with their ragdolls and vehicles: otherwise it would
    // push them and then follow them.
    virtual void SetCarriers(std::span<const world::ISpaceObject *const> models) = 0;

    virtual ISceneCol *GetSceneCol() const = 0;
    // The object keeps its script wrapper alive while it is in a scene.
    virtual python::ScriptLink &GetScriptLink() = 0;

protected:
    ~IColObject() = default;
};

} // namespace kivo::collision
