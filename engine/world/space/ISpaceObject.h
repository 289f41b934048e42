#pragma once

#include "engine/common/SharedString.h"
#include "engine/math3d/Forward.h"
#include "engine/script/ScriptLink.h"

#include <cstdint>

namespace kivo::collision {
class IRagdoll;
class IVehicle;
} // namespace kivo::collision

namespace kivo::world {

class IScene;
class ISpaceNode;
class IVisibleObject;
class ObjectName;
struct GroupMask;

// The hashes of the type names.
struct TypeId {
    static constexpr uint32_t kNone = ~0u;
    static constexpr uint32_t kModel = 0x6CD00B9B, kSfx = 0x63D1B5F9, kCamera = 0x4A62619C, kLight = 0xF22EAF28;
    static constexpr uint32_t kLine = 0xF15D355E, kPrimitives = 0x9444F963, kDecal = 0xD2E07129;
    static constexpr uint32_t kSimUiObject = 0x3FB24BCE, kTextObject = 0x94328E85, kMirror = 0xFCE54F87;
    static constexpr uint32_t kSpeaker = 0x296ACF36, kReverb = 0x41ED50B2, kVegetation = 0x21C936A1;
};

// An object that can be attached to a space node. Implementations derive from SpaceObject<I>. Main thread only.
class ISpaceObject {
public:
    // A ragdoll or a vehicle. The object owns it.
    class IPhysicsListener {
    public:
        virtual void Release() = 0;
        virtual void OnEnterScene(IScene &scene) = 0;
        virtual void OnLeaveScene(IScene &scene) = 0;

        // It is simulated while it is active in a scene that has a collision scene.
        virtual void SetPhysicsActive(bool active) = 0;
        virtual bool IsPhysicsActive() const = 0;
        // In world space, after the last step. Empty (see AABB::SetEmpty) before the first one.
        virtual const AABB &GetBounds() const = 0;
        virtual void SyncToModel() = 0;
        virtual void PlayActiveSound() {}
        virtual void ScaleLinearVelocity(const math3d::Vector3 & /*factors*/) {}

        virtual collision::IRagdoll *AsRagdoll() { return nullptr; }
        virtual collision::IVehicle *AsVehicle() { return nullptr; }

    protected:
        ~IPhysicsListener() = default;
    };

    // Only for an object without a node. Otherwise use SafeReleaseWithChildren.
    virtual void Release() = 0;
    virtual const char *GetTypeName() const = 0;
    virtual uint32_t GetTypeId() const = 0;
    virtual ISpaceNode *GetSpaceNode() const = 0;
    // Null if objects of this type cannot be shown or hidden.
    virtual IVisibleObject *GetVisibleObject() = 0;

    // Fails while the object is in a scene, because the scene's managers find it by name.
    virtual bool SetName(const common::SharedString &name) = 0;
    virtual const common::SharedString &GetName() const = 0;
    virtual uint32_t GetNameHash() const = 0;
    // For the object's factory. The slot is the number by which the factory finds the object.
    virtual void TakeName(const ObjectName &name) = 0;
    virtual int32_t &GetFactorySlot() = 0;
    // The file it was made from.
    virtual common::SharedString GetResName() const = 0;

    // The object groups that it belongs to. Only the groups write it.
    virtual void SetGroupMask(const GroupMask &mask) = 0;
    virtual const GroupMask &GetGroupMask() const = 0;

    // Fails if there is one already. Null forgets the current one without releasing it.
    virtual void SetPhysicsListener(IPhysicsListener *listener) = 0;
    virtual IPhysicsListener *GetPhysicsListener() const = 0;

    // The object keeps its script wrapper alive while its node has a parent. When the object is destroyed, the wrapper
    // becomes invalid.
    virtual python::ScriptLink &GetScriptLink() = 0;
    _object *GetScriptObject() { return GetScriptLink().Get(); }

    // Called once, when the object enters a scene. If it returns true, the scene calls Update in each of its updates,
    // for parents before their children.
    virtual bool NeedsUpdate() const = 0;
    virtual void Update() = 0;

    // Called by the node. An override must call the version of SpaceObject.
    virtual void OnAttach(ISpaceNode &node) = 0;
    virtual void OnDetach(ISpaceNode &node) = 0;
    virtual void OnLinked(ISpaceNode &node) = 0; // the node has got a parent
    virtual void OnUnlinked(ISpaceNode &node) = 0;
    virtual void OnEnterScene(IScene &scene) = 0;
    virtual void OnLeaveScene(IScene &scene) = 0;
    virtual void OnMoved() = 0; // hot path

protected:
    virtual ~ISpaceObject() = default;
};

} // namespace kivo::world
