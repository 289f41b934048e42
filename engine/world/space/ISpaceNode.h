#pragma once

#include "engine/common/SharedString.h"
#include "engine/common/memory/Held.h"
#include "engine/math3d/Forward.h"

#include <cstdint>
#include <optional>

struct _object; // the interpreter's PyObject

namespace kivo::python {
class Visitor;
}

namespace kivo::world {

class IAttribute;
class IReachCallback;
class IScene;
class ISpaceObject;
class ITrack;
struct GroupMask;
struct Transform;

// Scripts and files use the numeric values of these enums.
enum class NodeType : int { Plain = 0, SceneNode = 1, SceneRoot = 2 };
enum class BoundsSpace : int { Parent = 0, World = 1, Local = 2 };

enum class BillboardType : uint32_t {
    None = 0,
    Standard = 1,      // parallel to the screen
    Up = 2,            // the same, but upright
    Screen = 3,        // same as Standard
    FacingUpright = 4, // faces away from the camera's position, up towards the world's up
    Facing = 5,        // the same, up towards the camera's up
};

// What a node inherits from its parent.
struct Inherit {
    static constexpr uint32_t kPosition = 1, kRotation = 2, kScale = 4, kPlacement = 7;
    static constexpr uint32_t kVisible = 8, kRenderLevel = 0x40, kMaterialControl = 0x80, kAnimation = 0x100;
    static constexpr uint32_t kDefault = ~kAnimation;
};

// The bits of a node's flag word that scenes and models read.
struct NodeFlag {
    static constexpr uint32_t kDetail = 0x400; // hidden on entering a scene while the world shows no detail
    static constexpr uint32_t kFog = 0x1000;
    static constexpr uint32_t kReceivesDecals = 0x2000;
    static constexpr uint32_t kDetour = 0x80000; // its model is part of the navigation mesh
    static constexpr uint32_t kCastsShadow = 0x400000, kReceivesShadow = 0x800000;
    static constexpr uint32_t kReflected = 0x2000000;  // in mirrors
    static constexpr uint32_t kNoAutoAnim = 0x8000000; // starts no animation on entering a scene
    static constexpr uint32_t kFixedLod = 0x80000000;
};

// Implemented by models, so that a node can follow a socket or bone instead of its parent.
class IAttachmentHost {
public:
    enum class Mode : int { Bone = 0, Socket = 1 };
    // In world space. False if there is no such socket or bone; the node then follows its parent.
    virtual bool GetAttachmentMatrix(Mode mode, uint16_t index, math3d::Matrix &out) = 0;

protected:
    ~IAttachmentHost() = default;
};

struct ModelBinding {
    static constexpr uint16_t kNone = 0xFFFF;

    IAttachmentHost *model = nullptr; // object of the parent node; reset when either is removed
    uint16_t index = kNone;           // of the socket or bone
    uint16_t slot = kNone;            // within the socket
    IAttachmentHost::Mode mode = IAttachmentHost::Mode::Socket;
};

// A node of the scene graph, which contains everything in the 3D world. It owns its children and its one object. A
// change of its transform updates the whole subtree immediately. Angles are in radians. Main thread only.
class ISpaceNode {
public:
    // For code that keeps a pointer to a node or its object. Called before the change, except for OnEnterScene. A
    // listener may add and remove listeners and release nodes, including this one.
    class IListener {
    public:
        virtual void OnAttachObject(ISpaceNode &, ISpaceObject &) {}
        virtual void OnDetachObject(ISpaceNode &, ISpaceObject &) {}
        virtual void OnRemoveChild(ISpaceNode &, ISpaceNode & /*child*/) {}
        virtual void OnAddChild(ISpaceNode &, ISpaceNode & /*child*/) {}
        // The last call that a listener gets.
        virtual void OnNodeRelease(ISpaceNode &) {}
        // OnLeaveScene and OnEnterScene are only called for a node with an object.
        virtual void OnLeaveScene(IScene &) {}
        virtual void OnEnterScene(IScene &) {}

    protected:
        ~IListener() = default;
    };

    class IQueryChild {
    public:
        virtual bool Visit(ISpaceNode &child) = 0; // false ends the walk

    protected:
        ~IQueryChild() = default;
    };

    // Leaves the parent and destroys the subtree with all its objects.
    virtual void Release() = 0;
    virtual NodeType GetNodeType() const = 0;
    virtual IScene *GetScene() const = 0;

    // The object.
    virtual bool AttachObject(ISpaceObject *object) = 0;
    // Returns the object, which the caller owns from now on, or null if there is none.
    virtual ISpaceObject *DetachObject() = 0;
    virtual ISpaceObject *GetObject() const = 0;

    // The tree.
    virtual ISpaceNode *GetParent() const = 0;
    virtual bool RemoveFromParent() = 0;
    // Adds the object's node, or a new one if it has none. Returns the node, or null on failure.
    virtual ISpaceNode *AddChild(ISpaceObject *object, bool keepWorld) = 0;
    virtual bool AddChild(ISpaceNode *child, bool keepWorld) = 0;
    // The caller owns the child from now on. The last child takes its index.
    virtual bool RemoveChild(ISpaceNode *child) = 0;
    virtual void RemoveAllChildren() = 0;
    virtual int GetChildCount() const = 0;
    virtual ISpaceNode *GetChild(uint32_t index) const = 0;
    // Returns the first child whose name has the same hash.
    virtual ISpaceNode *FindChild(const char *name) const = 0;
    virtual void QueryChildren(IQueryChild &query) = 0;
    virtual bool AddListener(IListener *listener) = 0;
    virtual bool RemoveListener(IListener *listener) = 0;

    // The transform relative to the parent. Without a parent, the setters do not change the world transform.
    virtual void SetPosition(const math3d::Vector3 &position) = 0;
    virtual const math3d::Vector3 &GetPosition() const = 0;
    virtual void SetRotation(const math3d::Matrix3 &rotation) = 0;
    virtual const math3d::Matrix3 &GetRotation() const = 0;
    virtual void SetScale(const math3d::Vector3 &scale) = 0;
    virtual const math3d::Vector3 &GetScale() const = 0;
    virtual void SetLocalTransform(const Transform &transform) = 0;
    virtual const Transform &GetLocalTransform() const = 0;
    virtual void SetLocalMatrix(const math3d::Matrix &matrix) = 0;
    virtual void GetLocalMatrix(math3d::Matrix &out) const = 0;
    virtual void GetInverseLocalMatrix(math3d::Matrix &out) const = 0;
    virtual bool IsMirrored() const = 0;
    // Slide moves the node along its own axes. RotateX, RotateY and RotateZ turn it around them.
    virtual void Slide(const math3d::Vector3 &offset) = 0;
    virtual void RotateX(float angle) = 0;
    virtual void RotateY(float angle) = 0;
    virtual void RotateZ(float angle) = 0;
    // `direction` and `line` are in the parent's space. Nothing happens if the direction is zero.
    virtual void RotateAxis(const math3d::Vector3 &direction, float angle) = 0;
    virtual void RotateAround(const math3d::Line3 &line, float angle) = 0;
    virtual void LocalToParent(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;
    virtual void ParentToLocal(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;

    // The world transform. The getters return what was set, whatever the node inherits.
    virtual void SetWorldPosition(const math3d::Vector3 &position) = 0;
    virtual const math3d::Vector3 &GetWorldPosition() const = 0;
    virtual void SetWorldRotation(const math3d::Matrix3 &rotation) = 0;
    virtual const math3d::Matrix3 &GetWorldRotation() const = 0;
    virtual void SetWorldScale(const math3d::Vector3 &scale) = 0;
    virtual const math3d::Vector3 &GetWorldScale() const = 0;
    virtual void SetWorldOrientation(const math3d::Vector3 &position, const math3d::Vector3 &forward,
                                     const math3d::Vector3 &up) = 0;
    virtual void SetWorldTransform(const Transform &transform) = 0;
    virtual const Transform &GetWorldTransform() const = 0;
    virtual void SetWorldMatrix(const math3d::Matrix &matrix) = 0;
    virtual const math3d::Matrix &GetWorldMatrix() const = 0;
    virtual const math3d::Matrix &GetInverseWorldMatrix() const = 0;
    virtual bool IsWorldScaled() const = 0;
    virtual bool IsWorldMirrored() const = 0;
    virtual void RotateAxisInWorld(const math3d::Line3 &line, float angle) = 0;
    virtual void LocalToWorld(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;
    virtual void WorldToLocal(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;

    // Bits of Inherit. Those for the transform take effect with its next change.
    virtual void SetInheritFlags(uint32_t flags) = 0;
    virtual uint32_t GetInheritFlags() const = 0;
    virtual void SetBillboardType(BillboardType type) = 0;
    virtual BillboardType GetBillboardType() const = 0;

    // The bounding box. Without a valid one, it extends 100000 units in every direction.
    virtual void SetBounding(const AABB &box, BoundsSpace space) = 0;
    virtual const AABB &GetBounding(BoundsSpace space) const = 0;
    // Sets whether scene queries, and so rendering, find the object. Switch it off and on again to update the instances
    // of a model.
    virtual void EnableVisibilityEntry(bool enable) = 0;
    // Call after the object was shown, hidden or faded. Applies that to the children that inherit it. A node without an
    // object stops the inheritance.
    virtual void PropagateVisibility() = 0;

    // Moves a child of a scene node in a straight line to a position in the world. The speed is in units per
    // millisecond.
    struct Move {
        static constexpr uint32_t kDetourHeight = 1; // option: follow the height of the navigation mesh

        float speed = 0;
        const math3d::Vector3 *start = nullptr; // null: the current position
        IReachCallback *onReach = nullptr;      // owned by the node from now on, even if the move fails
        uint32_t options = 0;
    };
    virtual void MoveTo(const math3d::Vector3 &target, const Move &move) = 0;
    // Also cancels the callback of an arrival that has not been reported yet.
    virtual void StopMoving() = 0;
    virtual bool IsMoving() const = 0;

    // A track moves the node in every update of its scene, starting with the next one.
    struct TrackOptions {
        float blendTime = 0;   // milliseconds to blend out the previous motion, at the new track's speed
        bool relative = false; // continue from wherever the node is put; otherwise move inside its local transform
        uint16_t channels = 7; // bits of TransChannel: what the track drives
        float startPosition = 0;
    };
    // Starts the track and keeps a reference to it. False if it is the current track already, or if more than one
    // reference to it exists.
    virtual bool AttachToTrack(ITrack *track, const TrackOptions &options) = 0;
    // Returns the track that was current. What an absolute track has added to the transform disappears with the next
    // change of the node's transform.
    virtual common::Held<ITrack> DetachFromTrack(float blendTime = 0) = 0;
    virtual ITrack *GetTrack() const = 0;
    // While it is off, the track runs on but does not move the node.
    virtual void SetTrackEnabled(bool enable) = 0;
    virtual bool IsTrackEnabled() const = 0;

    // Data that others store on the node.
    virtual void SetName(const common::SharedString &name) = 0;
    virtual const common::SharedString &GetName() const = 0;
    virtual void SetResName(const common::SharedString &name) = 0;
    virtual common::SharedString GetResName() const = 0; // the object's, if there is one
    virtual void SetFlag(uint32_t flags) = 0;
    virtual uint32_t GetFlag() const = 0;
    virtual void SetUserFlag(int32_t flags) = 0;
    virtual int32_t GetUserFlag() const = 0;
    // 128 bits that identify the node in scene files. Object groups use the object's mask instead.
    virtual void SetGroupMask(const GroupMask &identifier) = 0;
    virtual const GroupMask &GetGroupMask() const = 0;
    virtual IAttribute &GetAttribute() = 0;
    // Two links to other nodes, which are only stored.
    virtual void SetLinkA(ISpaceNode *node) = 0;
    virtual ISpaceNode *GetLinkA() const = 0;
    virtual void SetLinkB(ISpaceNode *node) = 0;
    virtual ISpaceNode *GetLinkB() const = 0;

    // Shows the script references of this node and its subtree to the garbage collector. Call it from the owner's
    // VisitScripts (engine/script/Visitor.h). If an object below retains its wrapper, shows only that wrapper, which
    // visits the rest itself.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // Drops the reference when the outermost GraphOperation has ended. Ignores null.
    virtual void ReleaseLater(_object *reference) = 0;

protected:
    ~ISpaceNode() = default;
};

} // namespace kivo::world
