#pragma once

#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

// What stands right below a scene's root: a scene file, a chunk, or the home of the objects that scripts add.
class SceneNode : public SpaceNode {
public:
    static constexpr const char *kDefaultName = "DefaultScene", *kPreloadName = "Preload";

    // Free, and its maker's. Without a name it gets the next of "SceneNode_0", "SceneNode_1", and so on.
    explicit SceneNode(const char *name = nullptr);

    NodeType GetNodeType() const override { return NodeType::SceneNode; }
    // Refused once it has a parent, but for "Preload".
    void SetBounding(const AABB &box, BoundsSpace space) override;

protected:
    ~SceneNode() override = default;
};

// The top of a scene's tree, which goes only with the scene and carries no object.
class SceneRoot final : public SpaceNode {
public:
    explicit SceneRoot(Scene &scene) : SpaceNode("SceneRoot", &scene) {}

    // For the scene.
    void Destroy() { SpaceNode::Release(); }

    NodeType GetNodeType() const override { return NodeType::SceneRoot; }
    void Release() override;
    bool AttachObject(ISpaceObject *object) override;

private:
    ~SceneRoot() override = default;

    void OnChildAdded(SpaceNode &child) override;
    void OnChildLeaving(SpaceNode &child) override;
};

} // namespace kivo::world
