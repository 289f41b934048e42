#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <memory>

namespace kivo::utils {
class XmlDoc;
}
namespace kivo::world {
class IModel;
}

namespace kivo::collision {

class IColMesh;
class IColObject;
class IColSurface;
class IRagdoll;
class IRagdollConstructInfo;
class ISceneCol;
class IVehicle;

// Collision and 3D physics. Published as "ICollision_1_9". Main thread only, unless stated otherwise. The caller owns
// each created object and must call its Release. If creation fails, the functions log the reason and return null.
class IColSystem {
public:
    // Whether physics runs on its own thread. If so, a step starts when a frame has been presented, and the engine
    // waits for it before the logic and the drawing of the next frame. Otherwise, a scene steps in its Update.
    virtual bool IsPhysicsThreadEnabled() const = 0;
    // Starts a step on the physics thread. Scenes advance by the time passed to their Update, plus `seconds` unless
    // their WaitForUpdates has been called.
    virtual void StartSimulation(float seconds) = 0;
    // Waits for the step, and applies its poses, bounds, and sounds to the world.
    virtual void WaitSimulation() = 0;

    virtual ISceneCol *CreateSceneCol() = 0;

    // --- Objects. Any thread. The axis of capsules and cylinders is y

    virtual IColObject *CreateSphere(float radius) = 0;
    virtual IColObject *CreateBox(const math3d::Vector3 &half) = 0;
    // `height` is the distance between the centers of the two half spheres.
    virtual IColObject *CreateCapsule(float radius, float height) = 0;
    virtual IColObject *CreateCylinder(float halfHeight, float radius) = 0;
    virtual IColMesh *CreateColMesh() = 0;
    // For large meshes whose owner has its own structure to search for triangles.
    virtual IColObject *CreateSurface(std::shared_ptr<const IColSurface> surface) = 0;

    // --- Defaults for objects that are created from now on

    virtual void SetDefaultGroupAndFilter(uint16_t group, uint16_t mask, uint32_t triangleColor) = 0;
    // Initially 1. This is the margin of boxes, capsules, and cylinders, and the largest gap at which StaticTest still
    // finds an object.
    virtual void SetDefaultMargin(float margin) = 0;
    // Collision meshes leave out triangles whose color has at least one bit in common with `color`.
    virtual void SetRemoveTriangleColor(uint32_t color) = 0;

    // --- Physics of models, from the element "Physics" of their descriptions

    // Any thread.
    virtual IRagdollConstructInfo *CreateRagdollConstructInfo(const utils::XmlDoc &element) = 0;
    virtual IRagdoll *CreateRagdoll(world::IModel *model, const IRagdollConstructInfo *info) = 0;
    virtual IRagdoll *CreateRagdoll(world::IModel *model, const utils::XmlDoc &element) = 0;
    virtual IVehicle *CreateVehicle(world::IModel *model, const utils::XmlDoc &element) = 0;

protected:
    ~IColSystem() = default;
};

} // namespace kivo::collision
