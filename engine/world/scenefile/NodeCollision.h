#pragma once

#include "engine/world/scene/SceneNode.h"

namespace kivo::collision {
class IColMesh;
class IColObject;
} // namespace kivo::collision

namespace kivo::world {

// One collision mesh for all models of a scene node. While the node is in a scene, the mesh is in its collision scene,
// if there is one.
class NodeCollision final : public ISceneNodePart {
public:
    // Returns null if the collision module is missing, or if there are no triangles.
    static std::unique_ptr<NodeCollision> Collect(SceneNode &node);
    // Call before you add this to its node. This is the slow part, and any thread may do it. A second call does
    // nothing.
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
