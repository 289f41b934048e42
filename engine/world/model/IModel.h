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

// Meshes from files, on a node. Every object of the type TypeId::kModel is one. Each group of its operations has a
// header, IModelX.h, and a source file, ModelX.cpp. Main thread only.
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
    // Of the flag word.
    static constexpr uint32_t kEnablePhysics = 8; // the scene switches its physics on
    static constexpr uint32_t kCollected = 0x80;  // drawn after all else, into the scene context's collected list

    virtual void SetFlag(uint32_t flags) = 0;
    virtual uint32_t GetFlag() const = 0;
    // With its meshes, what is shown of them and the values of its materials. It has no node; the caller owns it.
    virtual IModel *CopyModel(bool naturalChildren) = 0;

    // Kept for the builder of navigation meshes: what the model is to them, and the kind of its ground.
    virtual void SetDetourAttr(int32_t type) = 0;
    virtual int32_t GetDetourAttr() const = 0;
    virtual void SetDetourFlag(int32_t area) = 0;
    virtual int32_t GetDetourFlag() const = 0;

    // The identifier of the mirror whose picture its materials get while both are in a scene; empty for none.
    virtual void SetEnvName(const char *uuid) = 0;
    virtual const char *GetEnvName() const = 0;
    // Whether it pushes plants aside, and how far. A radius that is not above 0 stands for half its width.
    virtual void SetVegHitterEnable(bool enable) = 0;
    virtual void SetVegHitterRadius(float radius) = 0;

    // --- For its scene. Hot

    // Its one draw when it is opaque, drawn by itself and ready with these lights, so that adding that to the opaque
    // pass is all that this frame has to do; else null.
    virtual render::IRenderContext *GetSettledDraw(const render::ILightUsage *lights) = 0;
    // From now on it tells its node (SpaceNode::ForgetDraw) when that, its batch or its own instance record changes.
    // False when it will not.
    virtual bool WatchDraw() = 0;
    // For its node, whose flag word has changed.
    virtual void OnNodeFlagsChanged() = 0;
};

// Null for null, and for any other kind.
inline IModel *AsModel(ISpaceObject *object) {
    return object && object->GetTypeId() == TypeId::kModel ? static_cast<IModel *>(object) : nullptr;
}

} // namespace kivo::world
