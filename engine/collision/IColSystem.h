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

// Collision and 3D physics. Published as "ICollision_1_9". Main thread, unless it says otherwise. The caller owns what
// is created, and ends it with its Release; null is a refusal, which has been logged.
class IColSystem {
public:
    // Physics may run on a thread of its own between two frames: it is started when a frame has been presented, and
    // waited for before the next one thinks or draws. Off, scenes step when they are updated.
    virtual bool IsPhysicsThreadEnabled() const = 0;
    // Steps what has been updated since the last time, and by these seconds all scenes that do not wait for that.
    virtual void StartSimulation(float seconds) = 0;
    // Also hands the step's poses, boxes and sounds over to the world.
    virtual void WaitSimulation() = 0;

    virtual ISceneCol *CreateSceneCol() = 0;

    // --- Objects. Any thread. The axis of capsules and cylinders is y

    virtual IColObject *CreateSphere(float radius) = 0;
    virtual IColObject *CreateBox(const math3d::Vector3 &half) = 0;
    // The height is that between the centres of its two ends.
    virtual IColObject *CreateCapsule(float radius, float height) = 0;
    virtual IColObject *CreateCylinder(float halfHeight, float radius) = 0;
    virtual IColMesh *CreateColMesh() = 0;
    // For large meshes whose owner has a structure of his own to find their triangles.
    virtual IColObject *CreateSurface(std::shared_ptr<const IColSurface> surface) = 0;

    // --- For what is made from now on

    virtual void SetDefaultGroupAndFilter(uint16_t group, uint16_t mask, uint32_t triangleColor) = 0;
    // 1 at first. Also the unit in which the rest of ragdolls is measured.
    virtual void SetDefaultMargin(float margin) = 0;
    // Meshes leave out the triangles whose colour shares a bit with it.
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
