#pragma once

namespace kivo::collision {
class IColObject;
}

namespace kivo::world {

class IPhysicsBones;
struct MeshGeometryPart;

// A model in its scene's collision scene.
class IModelPhysics {
public:
    // The base mesh's shape for collisions; null when its file has none.
    virtual const MeshGeometryPart *GetCollisionMesh() const = 0;
    // That shape as a static object, which follows the node but not its scale. It needs a node.
    virtual void ActiveCollision(bool active) = 0;
    virtual bool IsCollisionActive() const = 0;

    // The model holds the object, takes it into its scenes and places it: at its bone matrix on that bone, or on the
    // node for the empty name. Refusals are logged. Unbinding may run script code.
    virtual bool BindColObj(collision::IColObject &object, const char *boneName) = 0;
    virtual bool UnbindColObj(collision::IColObject &object) = 0;

    // Its description gives it a ragdoll or a vehicle, which is its physics listener.
    virtual bool HasPhysics() const = 0;
    // Nothing without a listener. It stops the animation, and takes the place of the collision mesh.
    virtual void SetPhysicsEnable(bool enable) = 0;
    virtual bool IsPhysicsEnable() const = 0;
    // For that listener. Null without a skeleton.
    virtual IPhysicsBones *GetPhysicsBones() = 0;

protected:
    ~IModelPhysics() = default;
};

} // namespace kivo::world
