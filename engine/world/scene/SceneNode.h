#pragma once

#include "engine/world/space/SpaceNode.h"

#include <map>

namespace kivo::world {

class PointCloudData;
class SceneTrigger;

// A part of a scene node that is not a space object, such as a collision mesh or plants.
class ISceneNodePart {
public:
    virtual ~ISceneNodePart() = default;
    // Called after the node's children have entered the scene, and before they leave it.
    virtual void OnAddToScene(Scene &scene, const math3d::Vector3 &position) = 0;
    virtual void OnRemoveFromScene(Scene &scene) = 0;
    virtual void OnNodeMoved(const math3d::Vector3 & /*position*/) {}
    // Called after OnNodeMoved if the whole scene has moved.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}
};

// A direct child of a scene's root: a scene file, a chunk, or the parent of the objects that scripts add. The contents
// of its file only belong to the scene while the node is a child of the root.
class SceneNode : public SpaceNode {
public:
    static constexpr const char *kDefaultName = "DefaultScene", *kPreloadName = "Preload";
    static constexpr int32_t kNoChunk = 0xFFFF;

    // Returns null if `node` is null or not a scene node.
    static SceneNode *Of(ISpaceNode *node) {
        return node && node->GetNodeType() == NodeType::SceneNode ? static_cast<SceneNode *>(node) : nullptr;
    }

    // Returns the scene node that contains the object, either from its file or because a script has added it there.
    // Null if the object is not in a scene.
    static const SceneNode *GetLayer(const ISpaceObject &object);

    // The new node has no parent, and belongs to the caller. Without a name, it gets the next one of "SceneNode_0",
    // "SceneNode_1", and so on.
    explicit SceneNode(const char *name = nullptr);

    int32_t fileId = -1; // used by the scene to unload it
    int32_t chunkX = kNoChunk, chunkZ = kNoChunk;
    bool IsChunk() const { return chunkX != kNoChunk; }
    int32_t lod = 0;

    // --- Only while the node is outside a scene

    // The members of a group, which must be objects of the node's children. The scene gets the group even if it is
    // empty.
    std::vector<ISpaceObject *> &GetGroupMembers(const std::string &group);
    void AddTrigger(std::unique_ptr<SceneTrigger> trigger);
    void AddTrack(common::Held<ITrack> track);

    // --- At any time

    void AddPart(std::unique_ptr<ISceneNodePart> part);
    // An empty path, or null data, removes the current point cloud. A null path changes nothing.
    void SetPointCloud(const char *path);
    void SetPointCloudData(std::unique_ptr<PointCloudData> data);
    // Switches the reverbs among the node's children.
    void EnableReverbs(bool enable);
    // Called by MoveWithScene, after the node and everything below it have moved.
    void OnSceneMoved(const math3d::Vector3 &offset);

    NodeType GetNodeType() const override { return NodeType::SceneNode; }
    void Release() override;
    // Only works before the node has a parent, except for "Preload".
    void SetBounding(const AABB &box, BoundsSpace space) override;
    void SetPosition(const math3d::Vector3 &position) override;
    void SetWorldPosition(const math3d::Vector3 &position) override;

protected:
    ~SceneNode() override;

private:
    friend class SceneRoot;

    struct Group {
        std::string name;
        std::vector<ISpaceObject *> members; // may have been destroyed
    };

    void OnAddToScene(Scene &scene);
    void OnRemoveFromScene(Scene &scene);
    void OnMoved();
    void JoinGroups(Scene &scene);
    void SaveGroups(const Scene &scene);
    void EnableSound(bool enable);

    std::map<int32_t, Group> groups_; // by the hash of the name; empty in a scene
    std::vector<std::unique_ptr<SceneTrigger>> triggers_;
    std::vector<std::unique_ptr<ISceneNodePart>> parts_;
    std::unique_ptr<PointCloudData> pointCloud_;
    // A node refuses a track that has two references, so the only reference moves to the scene.
    std::vector<common::Held<ITrack>> tracks_;
    std::vector<ITrack *> sceneTracks_;
    Scene *home_ = nullptr; // null unless it is a child of a scene's root
};

// The root of a scene's tree. It only ends with the scene, and has no object.
class SceneRoot final : public SpaceNode {
public:
    explicit SceneRoot(Scene &scene) : SpaceNode(ObjectName("SceneRoot"), &scene) {}

    // Called by the scene.
    void Destroy() { SpaceNode::Release(); }
    template <class Visit>
    void ForEachSceneNode(Visit visit) {
        for (uint32_t i = 0; SpaceNode *child = GetChild(i); ++i)
            if (SceneNode *node = SceneNode::Of(child)) visit(*node);
    }

    NodeType GetNodeType() const override { return NodeType::SceneRoot; }
    void Release() override;
    bool AttachObject(ISpaceObject *object) override;

private:
    ~SceneRoot() override = default;

    void OnChildAdded(SpaceNode &child) override;
    void OnChildLeaving(SpaceNode &child) override;
};

} // namespace kivo::world
