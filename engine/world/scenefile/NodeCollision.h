#pragma once

#include "engine/world/scene/SceneNode.h"

namespace kivo::collision {
class IColMesh;
class IColObject;
} // namespace kivo::collision

namespace kivo::world {

// One collision mesh for all the models of a scene node. It is in the collision scene, if the scene has one, while the
// node is in the scene.
class NodeCollision final : public ISceneNodePart {
public:
    // Null without the collision module, and without triangles.
    static std::unique_ptr<NodeCollision> Collect(SceneNode &node);
    // Before it is given to its node. This is the slow step, and any thread may take it; a second call does nothing.
    void Finalize();
    bool IsFinal() const { return isFinal_; }

    void OnAddToScene(Scene &scene, const math3d::Vector3 &position) override;
    void OnRemoveFromScene(Scene &scene) override;
    void OnNodeMoved(const math3d::Vector3 &position) override;
    ~NodeCollision() override;

private:
    explicit NodeCollision(collision::IColMesh &mesh) : mesh_(mesh) {}

    collision::IColMesh &mesh_;
    bool isFinal_ = false;
};

} // namespace kivo::world
