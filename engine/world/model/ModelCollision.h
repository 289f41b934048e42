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

// Represents a model in the collision scene: by a mesh of its own, and by the collision objects that are bound to it.
// Both follow the model. Main thread only.
class ModelCollision {
public:
    explicit ModelCollision(Model &model) : model_(model) {}

    void EnterScene(IScene &scene);
    void LeaveScene(IScene &scene);

    // --- The model's own mesh

    // The model must have a node, because the first activation builds the mesh.
    void SetActive(bool active);
    bool IsActive() const { return isActive_; }
    // Adds the mesh to the collision scene or removes it, whichever is right for the current state.
    void ShowMesh();
    void OnMoved() {
        if (isActive_ && mesh_) PlaceMesh();
    }
    void OnInstancesChanged() {
        if (mesh_) BuildMesh();
    }

    // --- Bound objects. Both functions log an error if they fail

    bool Bind(collision::IColObject &object, const char *boneName);
    // The caller must have a GraphOperation open.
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
    // Returns the model, and all objects that it is attached to, as far as they have a ragdoll or a vehicle.
    const std::vector<const ISpaceObject *> &FindCarriers();

    Model &model_;
    bool isActive_ = false;
    common::Held<collision::IColMesh> mesh_; // null until the first activation
    math3d::Vector3 meshScale_;              // scale of the node when the mesh was built
    std::vector<Bound> bound_;
    std::vector<const ISpaceObject *> carriers_; // only a member to reuse its memory
};

} // namespace kivo::world
