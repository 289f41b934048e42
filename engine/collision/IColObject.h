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

// Bits of an object's flags. Scripts know the numbers.
struct ColFlag {
    static constexpr int kStatic = 1, kKinematic = 2;
};

// One rigid body with its shape: static, and at the origin, at first. It counts its references; its maker holds the
// first, a scene that it is in another. Any one thread may build it; from its first scene on it is the main thread's.
// A value that is not finite is ignored.
class IColObject {
public:
    virtual int AddRef() = 0;
    virtual void Release() = 0;

    // Placed outside a scene, it enters the next one without speed.
    virtual void SetPosition(const math3d::Vector3 &position) = 0;
    virtual math3d::Vector3 GetPosition() const = 0;
    virtual void SetRotation(const math3d::Matrix3 &rotation) = 0;
    virtual math3d::Matrix3 GetRotation() const = 0;
    virtual void ForceUpdate() = 0;

    // What queries choose by. Set while it is in a scene, they also decide whom it collides with.
    virtual void SetMask(uint16_t mask) = 0;
    virtual uint16_t GetMask() const = 0;
    virtual void SetGroup(uint16_t group) = 0;
    virtual uint16_t GetGroup() const = 0;

    // 0 makes it static.
    virtual void SetMass(float mass) = 0;
    virtual float GetMass() const = 0;
    virtual void SetFlags(int flags) = 0;
    virtual int GetFlags() const = 0;

    // Units and radians a second. Only a body that moves by itself takes one; a kinematic one has that of its way.
    virtual void SetLinearVelocity(const math3d::Vector3 &velocity) = 0;
    virtual math3d::Vector3 GetLinearVelocity() const = 0;
    virtual void SetAngularVelocity(const math3d::Vector3 &velocity) = 0;
    virtual math3d::Vector3 GetAngularVelocity() const = 0;

    // Only kept: its place relative to the bone that a model binds it to.
    virtual void SetBoneMatrix(const math3d::Matrix &matrix) = 0;
    virtual const math3d::Matrix &GetBoneMatrix() const = 0;
    // The models that it follows. Their ragdolls and vehicles do not touch it: it would push them, and go with them.
    virtual void SetCarriers(std::span<const world::ISpaceObject *const> models) = 0;

    virtual ISceneCol *GetSceneCol() const = 0;
    // It retains its wrapper while it is in a scene.
    virtual python::ScriptLink &GetScriptLink() = 0;

protected:
    ~IColObject() = default;
};

} // namespace kivo::collision
