#pragma once

#include "engine/world/model/IModelInstances.h"
#include "engine/world/model/IModelLighting.h"
#include "engine/world/model/IModelLod.h"
#include "engine/world/model/IModelMarks.h"
#include "engine/world/model/IModelMaterials.h"
#include "engine/world/model/IModelMeshes.h"
#include "engine/world/model/IModelPhysics.h"
#include "engine/world/model/IModelPicking.h"
#include "engine/world/model/IModelShadows.h"
#include "engine/world/space/IVisibleObject.h"

namespace kivo::render {
class IRenderContext;
}

namespace kivo::world {

// A visible object that consists of meshes from files. All objects with TypeId::kModel are IModels. Each group of
// functions has a header, IModelX.h, and a source file, ModelX.cpp. Main thread only.
class IModel : public IVisibleObject,
               public IModelMeshes,
               public IModelMaterials,
               public IModelLighting,
               public IModelShadows,
               public IModelInstances,
               public IModelPhysics,
               public IModelPicking,
               public IModelMarks,
               public IModelLod {
public:
    // Bits for SetFlag.
    static constexpr uint32_t kEnablePhysics = 8; // the scene enables the model's physics
    static constexpr uint32_t kCollected = 0x80;  // drawn after all else, into the scene context's collected list

    virtual void SetFlag(uint32_t flags) = 0;
    virtual uint32_t GetFlag() const = 0;
    // Copies the meshes, the visibility of sub-meshes, and the values of the materials. The copy has no node and
    // belongs to the caller.
    virtual IModel *CopyModel(bool naturalChildren) = 0;

    // Stored for the builder of navigation meshes: the role of the model, and the type of its ground.
    virtual void SetDetourAttr(int32_t type) = 0;
    virtual int32_t GetDetourAttr() const = 0;
    virtual void SetDetourFlag(int32_t area) = 0;
    virtual int32_t GetDetourFlag() const = 0;

    // The identifier of a mirror, or empty. While both are in a scene, the model's materials show the mirror's image.
    virtual void SetEnvName(const char *uuid) = 0;
    virtual const char *GetEnvName() const = 0;
    // Whether the model pushes plants aside, and within which radius. If the radius is 0 or less, half of the model's
    // width is used.
    virtual void SetVegHitterEnable(bool enable) = 0;
    virtual void SetVegHitterRadius(float radius) = 0;

    // --- For the scene. Hot path

    // Returns the model's draw if it has a single opaque one, which is not batched and up to date for these lights. The
    // scene only has to add that to the opaque pass. Otherwise returns null.
    virtual render::IRenderContext *GetSettledDraw(const render::ILightUsage *lights) = 0;
    // The model calls SpaceNode::InvalidateDraw on its node when this draw, its batch, or its own instance record next
    // changes. Returns false if the model does not do that.
    virtual bool WatchDraw() = 0;
    // Called by the node when its flags have changed.
    virtual void OnNodeFlagsChanged() = 0;
};

// Returns null if `object` is null or not a model.
inline IModel *AsModel(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kModel ? static_cast<IModel *>(object) : nullptr;
}

} // namespace kivo::world
