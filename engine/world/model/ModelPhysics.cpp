#include "engine/collision/IColSystem.h"
#include "engine/collision/ISceneCol.h"
#include "engine/collision/IVehicle.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/mesh/MeshPhysics.h"
#include "engine/world/model/ModelCollision.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using collision::IColObject;
using common::g_interfaces;
using common::LogError;
using math3d::Vector3;

namespace {

void Place(IColObject &object, math3d::Matrix matrix) {
    matrix.RemoveScale();
    object.SetPosition(matrix.GetRow(3));
    object.SetRotation(matrix.GetAxes());
}

void Place(IColObject &object, const ISpaceNode &node) {
    object.SetRotation(node.GetWorldRotation());
    object.SetPosition(node.GetWorldPosition());
}

// Its wrapper, which the scene has kept alive, outlasts the operation on the graph.
void TakeOut(IColObject &object, IScene &scene) {
    collision::ISceneCol *from = scene.GetColScene(false);
    if (!from || object.GetSceneCol() != from) return;
    const GraphOperation operation;
    GraphOperation::ReleaseLater(object.GetScriptLink().Share());
    from->RemoveColObject(&object);
}

} // namespace

Model::Collision &Model::GetCollision() {
    if (!collision_) collision_ = std::make_unique<Collision>();
    return *collision_;
}

// --- Its scene

void Model::SetFlag(uint32_t flags) {
    flags_ = flags;
    renderer_.ForgetDraw();
    if (Scene *scene = Scene::Of(GetScene())) scene->GetOpenModels().SetListed(*this, flags & kEnablePhysics);
}

void Model::EnterColScene(IScene &scene) {
    if ((flags_ & kEnablePhysics) && HasPhysics()) Scene::Of(&scene)->GetOpenModels().SetListed(*this, true);
    if (!collision_) return;
    for (const Collision::Bound &bound : collision_->bound) AddBoundObject(*bound.object);
    ShowCollisionMesh();
}

void Model::LeaveColScene(IScene &scene) {
    if (flags_ & kEnablePhysics) Scene::Of(&scene)->GetOpenModels().SetListed(*this, false);
    if (!collision_) return;
    if (auto *ragdoll = collision::IRagdoll::Of(*this)) ragdoll->StopRecorder();
    for (const Collision::Bound &bound : collision_->bound) TakeOut(*bound.object, scene);
    if (collision_->mesh) TakeOut(*collision_->mesh->GetColObject(), scene);
}

// --- Its own mesh

const MeshGeometryPart *Model::GetCollisionMesh() const {
    return GetMeshData(0) ? GetMeshData(0)->GetCollisionArrays() : nullptr;
}

bool Model::IsCollisionActive() const { return collision_ && collision_->isActive; }

void Model::ActiveCollision(bool active) {
    if (!GetSpaceNode()) return LogError("Model::ActiveCollision failed: model does not have node!");
    Collision &own = GetCollision();
    own.isActive = active;
    if (active && !own.mesh && GetCollisionMesh() && g_interfaces.collision) {
        own.mesh.reset(g_interfaces.collision->CreateColMesh());
        BuildCollisionMesh();
    }
    ShowCollisionMesh();
}

void Model::BuildCollisionMesh() {
    const ISpaceNode &node = *GetSpaceNode();
    collision::IColMesh &mesh = *collision_->mesh;
    collision_->meshScale = node.GetWorldScale();
    mesh.Clear();
    mesh.AddModel(*this);
    mesh.Finalize();
    Place(*mesh.GetColObject(), node);
}

void Model::ShowCollisionMesh() {
    IScene *scene = GetScene();
    if (!scene || !collision_ || !collision_->mesh) return;
    IColObject &object = *collision_->mesh->GetColObject();
    if (!collision_->isActive || IsPhysicsEnable()) return TakeOut(object, *scene);
    PlaceCollisionMesh();
    scene->GetColScene(true)->AddColObject(&object);
}

// Instances stay where they are when the node moves.
void Model::PlaceCollisionMesh() {
    if (!IsCollisionActive() || !collision_->mesh || !GetSpaceNode() || GetInstanceCount() > 0) return;
    const ISpaceNode &node = *GetSpaceNode();
    const Vector3 &scale = node.GetWorldScale();
    if ((scale - collision_->meshScale).Length() > math3d::kTolerance * scale.Length()) return BuildCollisionMesh();
    Place(*collision_->mesh->GetColObject(), node);
}

// --- Bound objects

bool Model::BindColObj(IColObject &object, const char *boneName) {
    std::vector<Collision::Bound> &list = GetCollision().bound;
    if (std::ranges::any_of(list, [&](const Collision::Bound &bound) { return bound.object.get() == &object; })) {
        LogError("col_obj already bound to model!");
        return false;
    }
    list.push_back({common::Hold(&object), boneName});
    hasBoundObjects_ = true;
    if (Scene *scene = Scene::Of(GetScene())) {
        scene->ListForUpdate(*this);
        AddBoundObject(object);
    }
    return true;
}

void Model::AddBoundObject(IColObject &object) {
    UpdateColObjects();
    if (collision::ISceneCol *into = GetScene()->GetColScene(true)) into->AddColObject(&object);
}

bool Model::UnbindColObj(IColObject &object) {
    const GraphOperation operation;
    const common::Held<IColObject> held = common::Hold(&object);
    const auto isIt = [&](const Collision::Bound &bound) { return bound.object == held; };
    if (!collision_ || !std::erase_if(collision_->bound, isIt)) {
        LogError("col_obj not bound to this model!");
        return false;
    }
    hasBoundObjects_ = !collision_->bound.empty();
    if (GetScene()) TakeOut(object, *GetScene());
    return true;
}

void Model::UpdateColObjects() {
    if (!hasBoundObjects_ || !GetSpaceNode()) return;
    const IPhysicsBones *bones = GetPhysicsBones();
    for (const auto &[object, boneName] : collision_->bound) {
        const int bone = bones && !boneName.empty() ? bones->GetBoneIndex(boneName.c_str()) : -1;
        if (bone < 0 && !boneName.empty()) continue;
        math3d::Matrix place = object->GetBoneMatrix();
        place.PostMultiply(bone < 0 ? GetSpaceNode()->GetWorldMatrix()
                                    : bones->GetBoneMatrix(uint8_t(bone), BoundsSpace::World));
        Place(*object, place);
    }
}

// --- Its ragdoll or vehicle

IPhysicsBones *Model::GetPhysicsBones() {
    if (collision_ && collision_->bones) return &*collision_->bones;
    ModelSkeletal *character = ModelSkeletal::Of(this);
    return character ? &GetCollision().bones.emplace(*character) : nullptr;
}

void Model::CreatePhysics() {
    const MeshPhysics *physics = MeshData::Of(GetMeshData(0))->GetPhysics();
    collision::IColSystem *system = g_interfaces.collision;
    if (!physics || !system) return;
    if (physics->vehicle)
        SetPhysicsListener(system->CreateVehicle(this, physics->vehicle));
    else if (IsSkeletal())
        SetPhysicsListener(system->CreateRagdoll(this, physics->ragdoll.get()));
    // A plain model has the data of a ragdoll, though no bones for it.
    hasPhysics_ = GetPhysicsListener() || (physics->ragdoll && !IsSkeletal());
}

bool Model::IsPhysicsEnable() const { return GetPhysicsListener() && GetPhysicsListener()->IsPhysicsActive(); }

void Model::SetPhysicsEnable(bool enable) {
    // Stopping an animation may destroy what its triggers have made.
    const GraphOperation operation;
    if (!GetPhysicsListener()) return;
    if (ModelSkeletal *character = ModelSkeletal::Of(this)) character->OnPhysicsEnable(enable);
    GetPhysicsListener()->SetPhysicsActive(enable);
    ShowCollisionMesh();
}

} // namespace kivo::world
