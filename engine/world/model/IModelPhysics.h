#pragma once

namespace kivo::collision {
class IColObject;
}

namespace kivo::world {

class IPhysicsBones;
struct MeshGeometryPart;

// Collisions and physics of a model.
class IModelPhysics {
public:
    // The base mesh's collision shape, or null if its file has none.
    virtual const MeshGeometryPart *GetCollisionMesh() const = 0;
    // Adds that shape to the collision scene, as a static object that follows the node. The model must have a node.
    virtual void ActiveCollision(bool active) = 0;
    virtual bool IsCollisionActive() const = 0;

    // The model keeps a reference to the object, takes it into its scenes, and moves it. The object's bone matrix is
    // its offset from the bone, or from the node if `boneName` is empty. Both functions log an error if they fail.
    // Unbinding may run scripts.
    virtual bool BindColObj(collision::IColObject &object, const char *boneName) = 0;
    virtual bool UnbindColObj(collision::IColObject &object) = 0;

    // True if the description defines a ragdoll or a vehicle. That is the model's physics listener.
    virtual bool HasPhysics() const = 0;
    // Does nothing without a physics listener. Enabling stops the animation, and removes the collision mesh from its
    // scene.
    virtual void SetPhysicsEnable(bool enable) = 0;
    virtual bool IsPhysicsEnable() const = 0;
    // For the physics listener. Null without a skeleton.
    virtual IPhysicsBones *GetPhysicsBones() = 0;

protected:
    ~IModelPhysics() = default;
};

} // namespace kivo::world
