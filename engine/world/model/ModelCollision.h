#pragma once

#include "engine/collision/IColMesh.h"
#include "engine/collision/IColObject.h"
#include "engine/common/memory/Held.h"
#include "engine/math3d/Vector.h"

#include <string>
#include <vector>

namespace kivo::world {

class IScene;
class ISpaceObject;
class Model;

// What stands for a model in the collision scene of its scene: a mesh of its own, and the objects that are bound to it.
// Both follow the model. Main thread only.
class ModelCollision {
public:
    explicit ModelCollision(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void LeaveScene(IScene &scene);

    // --- Its own mesh

    // It needs a node, for it is made with the first one.
    void SetActive(bool active);
    bool IsActive() const { return isActive_; }
    // Puts it into the collision scene or takes it out, as is due.
    void ShowMesh();
    void OnMoved() {
        if (isActive_ && mesh_) PlaceMesh();
    }
    void OnInstancesChanged() {
        if (mesh_) BuildMesh();
    }

    // --- Bound objects. Both log a refusal

    bool Bind(collision::IColObject &object, const char *boneName);
    // Within an operation on the graph.
    bool Unbind(collision::IColObject &object);
    bool HasBoundObjects() const { return !bound_.empty(); }
    void PlaceBoundObjects();

private:
    struct Bound {
        common::Held<collision::IColObject> object;
        std::string boneName;
    };

    void BuildMesh();
    void PlaceMesh();
    // Its own model, and whoever carries that, as far as they have a ragdoll or a vehicle.
    const std::vector<const ISpaceObject *> &FindCarriers();

    Model &model_;
    bool isActive_ = false;
    common::Held<collision::IColMesh> mesh_; // from the first time that it is active
    math3d::Vector3 meshScale_;              // of the node when it was built
    std::vector<Bound> bound_;
    std::vector<const ISpaceObject *> carriers_; // only for its room
};

} // namespace kivo::world
