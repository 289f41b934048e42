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

// Scripts and files know the numbers of all of these.
enum class NodeType : int { Plain = 0, SceneNode = 1, SceneRoot = 2 };
enum class BoundsSpace : int { Parent = 0, World = 1, Local = 2 };

enum class BillboardType : uint32_t {
    None = 0,
    Standard = 1,      // parallel to the screen
    Up = 2,            // the same, but upright
    Screen = 3,        // as Standard
    FacingUpright = 4, // looks away from the camera's place, its up towards the world's
    Facing = 5,        // the same, its up towards the camera's
};

// What of its parent reaches a node.
struct Inherit {
    static constexpr uint32_t kPosition = 1, kRotation = 2, kScale = 4, kPlacement = 7;
    static constexpr uint32_t kVisible = 8, kRenderLevel = 0x40, kMaterialControl = 0x80, kAnimation = 0x100;
    static constexpr uint32_t kDefault = ~kAnimation;
};

// The bits of a node's flag word that scenes and models read.
struct NodeFlag {
    static constexpr uint32_t kDetail = 0x400; // enters a scene hidden while the world shows no detail
    static constexpr uint32_t kFog = 0x1000;
    static constexpr uint32_t kReceivesDecals = 0x2000;
    static constexpr uint32_t kDetour = 0x80000; // its model counts for the navigation mesh
    static constexpr uint32_t kCastsShadow = 0x400000, kReceivesShadow = 0x800000;
    static constexpr uint32_t kReflected = 0x2000000;  // in mirrors
    static constexpr uint32_t kNoAutoAnim = 0x8000000; // no animation begins as it enters a scene
    static constexpr uint32_t kFixedLod = 0x80000000;
};

// What a node can follow in place of its parent: the sockets and bones of a model.
class IAttachmentHost {
public:
    enum class Mode : int { Bone = 0, Socket = 1 };
    // In world space. False, and the node follows its parent, when there is no such socket or bone.
    virtual bool GetAttachmentMatrix(Mode mode, uint16_t index, math3d::Matrix &out) = 0;

protected:
    ~IAttachmentHost() = default;
};

struct ModelBinding {
    static constexpr uint16_t kNone = 0xFFFF;

    IAttachmentHost *model = nullptr; // on the parent's node; forgotten when either leaves
    uint16_t index = kNone;           // of the socket or bone
    uint16_t slot = kNone;            // within the socket
    IAttachmentHost::Mode mode = IAttachmentHost::Mode::Socket;
};

// A place in the tree that holds everything in the 3D world. A node owns its children and its one object. Every change
// of placement reaches the whole subtree at once. Angles are radians. Main thread only.
class ISpaceNode {
public:
    // For whoever remembers a node or its object. Each is told before the change, but OnEnterScene. A listener may
    // add and remove listeners and release nodes, this one included.
    class IListener {
    public:
        virtual void OnAttachObject(ISpaceNode &, ISpaceObject &) {}
        virtual void OnDetachObject(ISpaceNode &, ISpaceObject &) {}
        virtual void OnRemoveChild(ISpaceNode &, ISpaceNode & /*child*/) {}
        virtual void OnAddChild(ISpaceNode &, ISpaceNode & /*child*/) {}
        // The last that a listener hears.
        virtual void OnNodeRelease(ISpaceNode &) {}
        // Only for a node with an object.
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
    // The caller owns it from now on. Null when there is none.
    virtual ISpaceObject *DetachObject() = 0;
    virtual ISpaceObject *GetObject() const = 0;

    // The tree.
    virtual ISpaceNode *GetParent() const = 0;
    virtual bool RemoveFromParent() = 0;
    // Adds the object's node, or a new one for it, and gives it; null when that is refused.
    virtual ISpaceNode *AddChild(ISpaceObject *object, bool keepWorld) = 0;
    virtual bool AddChild(ISpaceNode *child, bool keepWorld) = 0;
    // The caller owns it from now on; the last child takes its place.
    virtual bool RemoveChild(ISpaceNode *child) = 0;
    virtual void RemoveAllChildren() = 0;
    virtual int GetChildCount() const = 0;
    virtual ISpaceNode *GetChild(uint32_t index) const = 0;
    // The first whose name has the same hash.
    virtual ISpaceNode *FindChild(const char *name) const = 0;
    virtual void QueryChildren(IQueryChild &query) = 0;
    virtual bool AddListener(IListener *listener) = 0;
    virtual bool RemoveListener(IListener *listener) = 0;

    // The placement relative to the parent. Without a parent, these setters leave the world placement alone.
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
    // Along, and about, the node's own axes.
    virtual void Slide(const math3d::Vector3 &offset) = 0;
    virtual void RotateX(float angle) = 0;
    virtual void RotateY(float angle) = 0;
    virtual void RotateZ(float angle) = 0;
    // Direction and line are in the parent's space; without a direction nothing turns.
    virtual void RotateAxis(const math3d::Vector3 &direction, float angle) = 0;
    virtual void RotateAround(const math3d::Line3 &line, float angle) = 0;
    virtual void LocalToParent(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;
    virtual void ParentToLocal(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;

    // The placement in the world. What is set reads back, whatever the node inherits.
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

    // Bits of Inherit. What concerns the placement counts from its next change on.
    virtual void SetInheritFlags(uint32_t flags) = 0;
    virtual uint32_t GetInheritFlags() const = 0;
    virtual void SetBillboardType(BillboardType type) = 0;
    virtual BillboardType GetBillboardType() const = 0;

    // Bounds: 100000 to every side until they are set, and again after a box that is not valid.
    virtual void SetBounding(const AABB &box, BoundsSpace space) = 0;
    virtual const AABB &GetBounding(BoundsSpace space) const = 0;
    // Whether the scene's searches, and so its drawing, find the object. Off and on takes a model's instances anew.
    virtual void EnableVisibilityEntry(bool enable) = 0;
    // Its object is shown, hidden or faded: so are those of the children that inherit it. A node without an object
    // stops that.
    virtual void PassOnVisibility() = 0;

    // Sends a child of a scene node straight to a place in the world. The speed is in units a millisecond.
    struct Move {
        static constexpr uint32_t kDetourHeight = 1; // an option: at the height of the navigation mesh

        float speed = 0;
        const math3d::Vector3 *start = nullptr; // null: where the node stands
        IReachCallback *onReach = nullptr;      // the node's from now on, also when the move is refused
        uint32_t options = 0;
    };
    virtual void MoveTo(const math3d::Vector3 &target, const Move &move) = 0;
    // An arrival that has not been reported yet is not reported any more.
    virtual void StopMoving() = 0;
    virtual bool IsMoving() const = 0;

    // A track moves the node in each update of its scene, from the next one on.
    struct TrackOptions {
        float blendTime = 0;   // milliseconds in which the motion so far gives way, at the new track's speed
        bool relative = false; // on from where the node stands and is put; else inside its local placement
        uint16_t channels = 7; // bits of TransChannel: what the track drives
        float startPosition = 0;
    };
    // Holds and starts the track. False for the current one, and for one that has more than one holder already.
    virtual bool AttachToTrack(ITrack *track, const TrackOptions &options) = 0;
    // Gives the track that was current. What an absolute track has added goes with the next change of placement.
    virtual common::Held<ITrack> DetachFromTrack(float blendTime = 0) = 0;
    virtual ITrack *GetTrack() const = 0;
    // Off: the track runs on, but the node stays.
    virtual void SetTrackEnabled(bool enable) = 0;
    virtual bool IsTrackEnabled() const = 0;

    // What others keep on the node.
    virtual void SetName(const common::SharedString &name) = 0;
    virtual const common::SharedString &GetName() const = 0;
    virtual void SetResName(const common::SharedString &name) = 0;
    virtual common::SharedString GetResName() const = 0; // the object's, if there is one
    virtual void SetFlag(uint32_t flags) = 0;
    virtual uint32_t GetFlag() const = 0;
    virtual void SetUserFlag(int32_t flags) = 0;
    virtual int32_t GetUserFlag() const = 0;
    // 128 bits that identify the node in scene files. Object groups go by the object's mask.
    virtual void SetGroupMask(const GroupMask &identifier) = 0;
    virtual const GroupMask &GetGroupMask() const = 0;
    virtual IAttribute &GetAttribute() = 0;
    // Never followed.
    virtual void SetLinkA(ISpaceNode *node) = 0;
    virtual ISpaceNode *GetLinkA() const = 0;
    virtual void SetLinkB(ISpaceNode *node) = 0;
    virtual ISpaceNode *GetLinkB() const = 0;

    // What it and all below it hold of scripts, for whoever owns it (engine/script/Visitor.h). The wrapper of an object
    // below speaks for itself.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // Drops the reference when the outermost operation on the graph has ended. Null is nothing.
    virtual void ReleaseLater(_object *reference) = 0;

protected:
    ~ISpaceNode() = default;
};

} // namespace kivo::world
