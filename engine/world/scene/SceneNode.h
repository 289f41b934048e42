#pragma once

#include "engine/world/space/SpaceNode.h"

#include <map>

namespace kivo::world {

class PointCloudData;
class SceneTrigger;

// What belongs to a scene node without being a space object: its collision mesh, its plants.
class ISceneNodePart {
public:
    virtual ~ISceneNodePart() = default;
    // After the node's children have entered, and before they leave.
    virtual void OnAddToScene(Scene &scene, const math3d::Vector3 &position) = 0;
    virtual void OnRemoveFromScene(Scene &scene) = 0;
    virtual void OnNodeMoved(const math3d::Vector3 & /*position*/) {}
    // After that, when it was the whole scene.
    virtual void OnSceneMoved(const math3d::Vector3 & /*offset*/) {}
};

// What stands right below a scene's root: a scene file, a chunk, or the home of the objects that scripts add. All that
// its file has brought counts in the scene just while it hangs there.
class SceneNode : public SpaceNode {
public:
    static constexpr const char *kDefaultName = "DefaultScene", *kPreloadName = "Preload";
    static constexpr int32_t kNoChunk = 0xFFFF;

    // Null for null, and for any other node.
    static SceneNode *Of(ISpaceNode *node) {
        return node && node->GetNodeType() == NodeType::SceneNode ? static_cast<SceneNode *>(node) : nullptr;
    }

    // The one whose file has brought the object, or that scripts have added it to. Null outside a scene.
    static const SceneNode *GetLayer(const ISpaceObject &object);

    // Free, and its maker's. Without a name it gets the next of "SceneNode_0", "SceneNode_1", and so on.
    explicit SceneNode(const char *name = nullptr);

    int32_t fileId = -1; // by which its scene unloads it
    int32_t chunkX = kNoChunk, chunkZ = kNoChunk;
    bool IsChunk() const { return chunkX != kNoChunk; }
    int32_t lod = 0;

    // --- While it is outside a scene

    // The members of that group, which are objects of its children. The scene gets the group even without any.
    std::vector<ISpaceObject *> &GetGroupMembers(const std::string &group);
    void AddTrigger(std::unique_ptr<SceneTrigger> trigger);
    void AddTrack(common::Held<ITrack> track);

    // --- At any time

    void AddPart(std::unique_ptr<ISceneNodePart> part);
    // The empty path, or null data, drops the one that it has.
    void SetPointCloud(const char *path);
    void SetPointCloudData(std::unique_ptr<PointCloudData> data);
    // Those among its children.
    void EnableReverbs(bool enable);
    // For MoveWithScene, when the node and all below it are in their new place.
    void OnSceneMoved(const math3d::Vector3 &offset);

    NodeType GetNodeType() const override { return NodeType::SceneNode; }
    void Release() override;
    // Refused once it has a parent, but for "Preload".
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
    void RememberGroups(const Scene &scene);
    void EnableSound(bool enable);

    std::map<int32_t, Group> groups_; // by the hash of the name; empty in a scene
    std::vector<std::unique_ptr<SceneTrigger>> triggers_;
    std::vector<std::unique_ptr<ISceneNodePart>> parts_;
    std::unique_ptr<PointCloudData> pointCloud_;
    // A node refuses a track that has two holders, so the scene gets the only reference.
    std::vector<common::Held<ITrack>> tracks_;
    std::vector<ITrack *> lentTracks_;
    Scene *home_ = nullptr; // while it is a child of a root
};

// The top of a scene's tree, which goes only with the scene and carries no object.
class SceneRoot final : public SpaceNode {
public:
    explicit SceneRoot(Scene &scene) : SpaceNode(ObjectName("SceneRoot"), &scene) {}

    // For the scene.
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
