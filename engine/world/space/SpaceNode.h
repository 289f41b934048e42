#pragma once

#include "engine/math3d/AABB.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/space/ObjectName.h"
#include "engine/world/space/SceneMemory.h"
#include "engine/world/space/SphereHandle.h"
#include "engine/world/space/Transform.h"

#include <memory>
#include <vector>

namespace kivo::world {

class NodeMotion;
class NodeTracks;
class Scene;
class SpaceNode;

// Creates a node without a parent, which the caller owns. The default names are "node_0", "node_1", and so on.
SpaceNode *NewSpaceNode(const char *name = nullptr);
// Returns the object's node, or creates one without a parent. Null if the object cannot be attached to the new node.
ISpaceNode *EnsureSpaceNode(ISpaceObject &object);

// The only implementation of ISpaceNode. Members that a move or a frame uses are together at the front, and rarely used
// ones are created on first use. The tree is in SpaceNode.cpp, the transforms are in SpaceNodePlacement.cpp, entering
// and leaving a scene in SpaceNodeScene.cpp, and tracks in SpaceNodeTracks.cpp.
class SpaceNode : public ISpaceNode, public SceneMemory {
public:
    static SpaceNode *Of(ISpaceNode *node) { return static_cast<SpaceNode *>(node); }
    static int GetLiveCount();
    static int GetBillboardCount();

    void Release() override;
    NodeType GetNodeType() const override { return NodeType::Plain; }
    IScene *GetScene() const final;
    Scene *GetOwnerScene() const { return scene_; }
    // Depth in the tree, 0 for a scene's root. Valid while the node is in a scene.
    int GetDepth() const { return depth_; }

    bool AttachObject(ISpaceObject *object) override;
    ISpaceObject *DetachObject() final;
    ISpaceObject *GetObject() const final { return object_; }

    SpaceNode *GetParent() const final { return parent_; }
    bool RemoveFromParent() final { return !parent_ || parent_->RemoveChild(this); }
    SpaceNode *AddChild(ISpaceObject *object, bool keepWorld) final;
    bool AddChild(ISpaceNode *child, bool keepWorld) final;
    bool RemoveChild(ISpaceNode *child) final;
    void RemoveAllChildren() final;
    int GetChildCount() const final { return int(children_.size()); }
    SpaceNode *GetChild(uint32_t index) const final {
        return index < children_.size() ? children_[index].node : nullptr;
    }
    SpaceNode *FindChild(const char *name) const final;
    void QueryChildren(IQueryChild &query) final;
    bool AddListener(IListener *listener) final;
    bool RemoveListener(IListener *listener) final;

    void SetPosition(const math3d::Vector3 &position) override;
    const math3d::Vector3 &GetPosition() const final { return local_.position; }
    void SetRotation(const math3d::Matrix3 &rotation) final;
    const math3d::Matrix3 &GetRotation() const final { return local_.rotation; }
    void SetScale(const math3d::Vector3 &scale) final;
    const math3d::Vector3 &GetScale() const final { return local_.scale; }
    void SetLocalTransform(const Transform &transform) final;
    const Transform &GetLocalTransform() const final { return local_; }
    void SetLocalMatrix(const math3d::Matrix &matrix) final { SetLocalTransform(Transform::FromMatrix(matrix)); }
    void GetLocalMatrix(math3d::Matrix &out) const final { local_.ToMatrix(out); }
    void GetInverseLocalMatrix(math3d::Matrix &out) const final;
    bool IsMirrored() const final { return local_.IsMirrored(); }
    void Slide(const math3d::Vector3 &offset) final;
    void RotateX(float angle) final { RotateAxis(local_.rotation.GetRow(0), angle); }
    void RotateY(float angle) final { RotateAxis(local_.rotation.GetRow(1), angle); }
    void RotateZ(float angle) final { RotateAxis(local_.rotation.GetRow(2), angle); }
    void RotateAxis(const math3d::Vector3 &direction, float angle) final;
    void RotateAround(const math3d::Line3 &line, float angle) final;
    void LocalToParent(const math3d::Vector3 &point, math3d::Vector3 &out) const final;
    void ParentToLocal(const math3d::Vector3 &point, math3d::Vector3 &out) const final;

    void SetWorldPosition(const math3d::Vector3 &position) override;
    const math3d::Vector3 &GetWorldPosition() const final { return world_.position; }
    void SetWorldRotation(const math3d::Matrix3 &rotation) final;
    const math3d::Matrix3 &GetWorldRotation() const final { return world_.rotation; }
    void SetWorldScale(const math3d::Vector3 &scale) final;
    const math3d::Vector3 &GetWorldScale() const final { return world_.scale; }
    void SetWorldOrientation(const math3d::Vector3 &position, const math3d::Vector3 &forward,
                             const math3d::Vector3 &up) final;
    void SetWorldTransform(const Transform &transform) final;
    const Transform &GetWorldTransform() const final { return world_; }
    void SetWorldMatrix(const math3d::Matrix &matrix) final { SetWorldTransform(Transform::FromMatrix(matrix)); }
    const math3d::Matrix &GetWorldMatrix() const final {
        if (Refresh(kWorldMatrix)) world_.ToMatrix(GetCaches().matrix);
        return caches_->matrix;
    }
    const math3d::Matrix &GetInverseWorldMatrix() const final;
    bool IsWorldScaled() const final { return world_.IsScaled(); }
    bool IsWorldMirrored() const final { return world_.IsMirrored(); }
    void RotateAxisInWorld(const math3d::Line3 &line, float angle) final;
    void LocalToWorld(const math3d::Vector3 &point, math3d::Vector3 &out) const final;
    void WorldToLocal(const math3d::Vector3 &point, math3d::Vector3 &out) const final;

    // Recomputes the world transforms of the subtree. Call after moving what the node is bound to.
    void OnTransformChanged();
    // What the local transform is relative to: the socket or bone that the node is bound to, otherwise its parent.
    Transform GetParentTransform() const;
    // An index without a value does not change.
    void SetAttachment(IAttachmentHost *model, std::optional<uint16_t> index, std::optional<uint16_t> slot,
                       IAttachmentHost::Mode mode);
    ModelBinding GetAttachment() const;
    SpaceNode *FindChildByBinding(uint16_t index, uint16_t slot) const;

    void SetInheritFlags(uint32_t flags) final;
    uint32_t GetInheritFlags() const final { return inherit_; }
    void SetBillboardType(BillboardType type) final;
    BillboardType GetBillboardType() const final { return billboard_; }

    void SetBounding(const AABB &box, BoundsSpace space) override;
    const AABB &GetBounding(BoundsSpace space) const final;
    // Whether a valid bounding box has been set.
    bool HasBounding() const { return hasBounding_; }
    // The bounding sphere that scene queries use.
    math3d::Vector3 GetWorldCenter() const { return world_.TransformPoint(localCenter_); }
    float GetWorldRadius() const { return localRadius_ * world_.GetLargestScale(); }
    void EnableVisibilityEntry(bool enable) final;
    void PropagateVisibility() final;
    // Call when the cached draw of its model (see DrawCache) is no longer valid.
    void InvalidateDraw();

    // True while a ragdoll or vehicle moves the object. The node's track and its MoveTo are paused meanwhile.
    bool IsMovedByPhysics() const;
    void MoveTo(const math3d::Vector3 &target, const Move &move) final;
    void StopMoving() final;
    bool IsMoving() const final;

    bool AttachToTrack(ITrack *track, const TrackOptions &options) final;
    common::Held<ITrack> DetachFromTrack(float blendTime = 0) final;
    ITrack *GetTrack() const final;
    // See NodeTracks::SetTime.
    void SetTrackTime(float time, bool takesNodeAlong);
    void SetTrackEnabled(bool enable) final;
    bool IsTrackEnabled() const final;
    // Advances the track by one frame. Called by the scene. True if the track has moved.
    bool UpdateTrack();

    void SetName(const common::SharedString &name) final;
    const common::SharedString &GetName() const final { return name_.Get(); }
    void SetResName(const common::SharedString &name) final;
    common::SharedString GetResName() const final;
    void SetFlag(uint32_t flags) final;
    uint32_t GetFlag() const final { return flags_; }
    void SetUserFlag(int32_t flags) final { userFlags_ = flags; }
    int32_t GetUserFlag() const final { return userFlags_; }
    void SetGroupMask(const GroupMask &identifier) final;
    const GroupMask &GetGroupMask() const final;
    IAttribute &GetAttribute() final;
    void SetLinkA(ISpaceNode *node) final;
    ISpaceNode *GetLinkA() const final;
    void SetLinkB(ISpaceNode *node) final;
    ISpaceNode *GetLinkB() const final;

    void VisitScripts(python::Visitor &visit) const final;
    void ReleaseLater(_object *reference) final;

    // Index in the scene's list of objects to update, or -1. Written only by that list.
    int32_t sceneListIndex = -1;

protected:
    explicit SpaceNode(const ObjectName &name, Scene *scene = nullptr);
    virtual ~SpaceNode();

    // Called when the child is in the scene, and before it leaves.
    virtual void OnChildAdded(SpaceNode &) {}
    virtual void OnChildLeaving(SpaceNode &) {}

private:
    friend SpaceNode *NewSpaceNode(const char *name);

    struct ChildEntry {
        uint32_t nameHash;
        SpaceNode *node;
    };
    struct Extras;
    // How far the object has got in entering or leaving the scene. If a callback removes it halfway, the removal
    // continues from there.
    enum class Presence : uint8_t { Out, Entering, In, ListenersNotified, ObjectNotified };
    // Values derived from the world transform, which are computed on demand.
    static constexpr uint8_t kWorldMatrix = 1, kInverseWorldMatrix = 2, kWorldBox = 4, kAllCaches = 7;

    // True if the cache is stale. The caller must then update it.
    bool Refresh(uint8_t cache) const {
        if (!(stale_ & cache)) return false;
        stale_ &= uint8_t(~cache);
        return true;
    }
    // Allocated on demand, because most nodes never need them.
    struct Caches : SceneMemory {
        math3d::Matrix matrix;
        AABB box;
    };
    Caches &GetCaches() const {
        if (!caches_) caches_ = std::make_unique<Caches>();
        return *caches_;
    }
    Extras &GetExtras() const;
    template <class Notify>
    void NotifyListeners(Notify notify);

    bool CheckNewChild(const SpaceNode *child) const;
    void Link(SpaceNode &child);
    void Unlink(SpaceNode &child);
    void Unbind();
    void InheritVisibility();

    Transform GetInheritedTransform() const;
    const Transform *GetTrackTransform() const;
    void TakeWorldPlacement();
    void OnPlacementSet(const math3d::Vector3 &roundingError = {});
    bool IsFarFromParent() const;
    math3d::Vector3 GetRoundingError() const;
    math3d::Vector3 ComputeRoundingError(const math3d::Vector3 &position) const;
    void UpdateSubtree();

    void SetSceneRecursive(Scene *scene);
    void AddSceneObject();
    void RemoveSceneObject();
    void AddSpheres();
    void RemoveSpheres();

    NodeTracks &GetTracks();
    void ListTracks(bool isListed);

    SpaceNode *parent_ = nullptr;
    ISpaceObject *object_ = nullptr;
    Scene *scene_;
    std::vector<ChildEntry> children_;
    std::unique_ptr<NodeTracks> tracks_; // created with the first track
    Transform local_, world_;
    math3d::Vector3 localCenter_;
    float localRadius_;
    SphereHandle sphere_ = SphereHandle::None;
    uint32_t inherit_ = Inherit::kDefault;
    uint32_t flags_ = 0;
    BillboardType billboard_ = BillboardType::None;
    mutable uint8_t stale_ = kAllCaches;
    bool isBound_ = false; // to a socket or bone
    bool hasBounding_ = false;
    bool hasRoundingError_ = false;
    bool isLeaving_ = false; // the parent's listeners have been told
    bool isDetaching_ = false;
    bool isReleased_ = false;
    bool hasEntered_ = false; // the object is registered with the scene's managers
    Presence presence_ = Presence::Out;
    uint8_t removals_ = 0; // counts removed children; tells a loop over them that their order has changed
    mutable std::unique_ptr<Caches> caches_;

    AABB localBox_;
    ObjectName name_;
    int32_t childIndex_ = -1;
    int32_t depth_ = 0;
    int32_t userFlags_ = 0;
    mutable std::unique_ptr<Extras> extras_;
};

} // namespace kivo::world
