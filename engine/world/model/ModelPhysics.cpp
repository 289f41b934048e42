#include "engine/collision/IColMesh.h"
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

namespace {

void Place(IColObject &object, math3d::Matrix matrix) {
    matrix.RemoveScale();
    object.SetPosition(matrix.GetRow(3));
    object.SetRotation(matrix.GetAxes());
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
    if (collision_->mesh) TakeOut(*collision_->mesh, scene);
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
    if (const MeshGeometryPart *part = GetCollisionMesh(); active && !own.mesh && part && g_interfaces.collision) {
        collision::IColMesh &mesh = *g_interfaces.collision->CreateColMesh();
        own.mesh.reset(mesh.GetColObject());
        mesh.AddTriangles({part->positions, part->indices, part->colors});
        mesh.Finalize();
    }
    ShowCollisionMesh();
}

void Model::ShowCollisionMesh() {
    IScene *scene = GetScene();
    if (!scene || !collision_ || !collision_->mesh) return;
    if (!collision_->isActive || IsPhysicsEnable()) return TakeOut(*collision_->mesh, *scene);
    PlaceCollisionMesh();
    if (collision::ISceneCol *into = scene->GetColScene(false)) into->AddColObject(collision_->mesh.get());
}

void Model::PlaceCollisionMesh() {
    if (!collision_->mesh || !GetSpaceNode()) return;
    collision_->mesh->SetRotation(GetSpaceNode()->GetWorldRotation());
    collision_->mesh->SetPosition(GetSpaceNode()->GetWorldPosition());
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
    if (ModelSkeletal *character = ModelSkeletal::Of(this); character && enable) character->StopAnimation();
    GetPhysicsListener()->SetPhysicsActive(enable);
    ShowCollisionMesh();
}

} // namespace kivo::world
