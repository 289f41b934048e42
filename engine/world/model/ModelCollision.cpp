/*
 * Represents a model in the collision scene by a mesh built from the model itself and by separate
 * collision objects bound to its node or its bones. EnterScene places the bound objects, adds
 * them, then lets ShowMesh decide about the mesh; later moves go through PlaceMesh and
 * PlaceBoundObjects. Both routes give their objects the list from FindCarriers, which reuses one
 * vector, so a result is valid only until the next call.
 */
#include "engine/world/model/ModelCollision.h"

#include "engine/collision/IColSystem.h"
#include "engine/collision/ISceneCol.h"
#include "engine/world/model/BoneLinks.h"
#include "engine/world/model/IPhysicsBones.h"
#include "engine/world/model/Model.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using collision::IColObject;
using common::LogError;
using math3d::Vector3;

namespace {

constexpr int kMaxCarriers = 32; // a limit, because two models may follow each other

void Place(IColObject &object, math3d::Matrix matrix) {
    // Only a position and a rotation are passed on, so the scale has to go before the axes can
    // serve as a rotation.
    matrix.RemoveScale();
    object.SetPosition(matrix.GetRow(3));
    object.SetRotation(matrix.GetAxes());
}

void Place(IColObject &object, const ISpaceNode &node) {
    object.SetRotation(node.GetWorldRotation());
    object.SetPosition(node.GetWorldPosition());
}

void AddToColScene(IColObject &object, IScene &scene) {
    if (collision::ISceneCol *into = scene.GetColScene(true)) into->AddColObject(&object);
}

// The scene has kept the object's script wrapper alive. It has to survive until the GraphOperation ends.
void TakeOut(IColObject &object, IScene &scene) {
    collision::ISceneCol *from = scene.GetColScene(false);
    // An object in no collision scene, or in another one, is left alone, so callers need not check
    // first.
    if (!from || object.GetSceneCol() != from) return;
    const GraphOperation operation;
    GraphOperation::ReleaseLater(object.GetScriptLink().Share());
    from->RemoveColObject(&object);
}

} // namespace

void ModelCollision::EnterScene(IScene &scene) {
    PlaceBoundObjects();
    for (const Bound &bound : bound_) AddToColScene(*bound.object, scene);
    ShowMesh();
}

void ModelCollision::LeaveScene(IScene &scene) {
    for (const Bound &bound : bound_) TakeOut(*bound.object, scene);
    if (mesh_) TakeOut(*mesh_->GetColObject(), scene);
}

const std::vector<const ISpaceObject *> &ModelCollision::FindCarriers() {
    carriers_.clear();
    const ISpaceNode *node = model_.GetSpaceNode();
    for (int i = 0; node && i < kMaxCarriers; ++i) {
        ISpaceObject *object = node->GetObject();
        if (object && object->GetPhysicsListener()) carriers_.push_back(object);
        const Model *model = Model::Of(object), *leader = model ? FindLeader(*model) : nullptr;
        // A model that follows another continues at its leader's node instead of its own parent.
        node = leader ? leader->GetSpaceNode() : node->GetParent();
    }
    return carriers_;
}

// --- The model's own mesh

void ModelCollision::SetActive(bool active) {
    isActive_ = active;
    if (active && !mesh_ && model_.GetCollisionMesh() && common::g_interfaces.collision) {
        mesh_.reset(common::g_interfaces.collision->CreateColMesh());
        BuildMesh();
    }
    ShowMesh();
}

void ModelCollision::BuildMesh() {
    const ISpaceNode &node = *model_.GetSpaceNode();
    // Place passes on no scale, so the mesh itself has to contain it. PlaceMesh compares against
    // this value to notice an outdated mesh.
    meshScale_ = node.GetWorldScale();
    mesh_->Clear();
    mesh_->AddModel(model_);
    mesh_->Finalize();
    Place(*mesh_->GetColObject(), node);
}

void ModelCollision::ShowMesh() {
    IScene *scene = model_.GetScene();
    if (!scene || !mesh_) return;
    IColObject &object = *mesh_->GetColObject();
    if (!isActive_ || model_.IsPhysicsEnable()) return TakeOut(object, *scene);
    PlaceMesh();
    AddToColScene(object, *scene);
}

// Instances stay where they are when the node moves.
void ModelCollision::PlaceMesh() {
    const ISpaceNode *node = model_.GetSpaceNode();
    if (!node || model_.GetInstanceCount() > 0) return;
    const Vector3 &scale = node->GetWorldScale();
    mesh_->GetColObject()->SetCarriers(FindCarriers());
    // The tolerance is relative to the current scale. From (1, 1, 1) to (2, 2, 2) the difference
    // is 1.73, compared with 3.46 times the tolerance. BuildMesh also places the new mesh.
    if ((scale - meshScale_).Length() > math3d::kTolerance * scale.Length()) return BuildMesh();
    Place(*mesh_->GetColObject(), *node);
}

// --- Bound objects

bool ModelCollision::Bind(IColObject &object, const char *boneName) {
    if (std::ranges::any_of(bound_, [&](const Bound &bound) { return bound.object.get() == &object; })) {
        LogError("col_obj already bound to model!");
        return false;
    }
    bound_.push_back({common::Hold(&object), boneName});
    if (IScene *scene = model_.GetScene()) {
        PlaceBoundObjects();
        AddToColScene(object, *scene);
    }
    return true;
}

bool ModelCollision::Unbind(IColObject &object) {
    // The entry in bound_ may be the last owner, and the object is still used after the entry is
    // gone.
    const common::Held<IColObject> held = common::Hold(&object);
    if (!std::erase_if(bound_, [&](const Bound &bound) { return bound.object == held; })) {
        LogError("col_obj not bound to this model!");
        return false;
    }
    if (IScene *scene = model_.GetScene()) TakeOut(object, *scene);
    object.SetCarriers({});
    return true;
}

void ModelCollision::PlaceBoundObjects() {
    const ISpaceNode *node = model_.GetSpaceNode();
    if (!node) return;
    const IPhysicsBones *bones = model_.GetPhysicsBones();
    FindCarriers();
    for (const auto &[object, boneName] : bound_) {
        object->SetCarriers(carriers_);
        const int bone = bones && !boneName.empty() ? bones->GetBoneIndex(boneName.c_str()) : -1;
        // If the model lacks the named bone, or has no bones, the object stays where it is. Only
        // an empty name means the node itself.
        if (bone < 0 && !boneName.empty()) continue;
        // The object's own matrix is its offset and is applied first. An offset of (0, 1, 0) under
        // an unrotated, unscaled bone at (5, 0, 0) gives (5, 1, 0).
        math3d::Matrix transform = object->GetBoneMatrix();
        transform.PostMultiply(bone < 0 ? node->GetWorldMatrix()
                                        : bones->GetBoneMatrix(uint8_t(bone), BoundsSpace::World));
        Place(*object, transform);
    }
}

} // namespace kivo::world
