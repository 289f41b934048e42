/*
 * Connects a model with collision objects and with a ragdoll or vehicle. The ModelCollision is
 * created on first demand, and most methods skip it while it does not exist. The ragdoll or
 * vehicle is the model's physics listener, which SetPhysicsEnable switches on and off. Entering
 * and leaving a scene updates the scene's list of open models.
 */
#include "engine/collision/IColSystem.h"
#include "engine/collision/IVehicle.h"
#include "engine/world/mesh/MeshData.h"
#include "engine/world/mesh/MeshPhysics.h"
#include "engine/world/model/ModelCollision.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using common::LogError;

// --- Collisions

ModelCollision &Model::GetCollision() {
    if (!collision_) collision_ = std::make_unique<ModelCollision>(*this);
    return *collision_;
}

// Null if the model has no mesh; only the first mesh is asked.
const MeshGeometryPart *Model::GetCollisionMesh() const {
    return GetMeshData(0) ? GetMeshData(0)->GetCollisionArrays() : nullptr;
}

void Model::ActiveCollision(bool active) {
    if (!GetSpaceNode()) return LogError("Model::ActiveCollision failed: model does not have node!");
    GetCollision().SetActive(active);
}

bool Model::IsCollisionActive() const { return collision_ && collision_->IsActive(); }

bool Model::BindColObj(collision::IColObject &object, const char *boneName) {
    if (!GetCollision().Bind(object, boneName)) return false;
    hasBoundObjects_ = true;
    // Model::Update places the bound objects, so a model without motion must be listed for updates
    // as well.
    if (Scene *scene = Scene::Of(GetScene())) scene->ListForUpdate(*this);
    return true;
}

bool Model::UnbindColObj(collision::IColObject &object) {
    const GraphOperation operation;
    const bool wasBound = GetCollision().Unbind(object);
    // GetCollision above has created the collision if necessary, so the pointer is valid. The flag
    // stays true while other objects are bound.
    hasBoundObjects_ = collision_->HasBoundObjects();
    return wasBound;
}

void Model::UpdateColObjects() {
    if (hasBoundObjects_) collision_->PlaceBoundObjects();
}

// --- Ragdoll or vehicle

void Model::SetFlag(uint32_t flags) {
    // Replaces all flags, so the caller must include those that should stay set.
    flags_ = flags;
    renderer_.InvalidateDraw();
    if (Scene *scene = Scene::Of(GetScene())) scene->GetOpenModels().SetListed(*this, flags & kEnablePhysics);
}

void Model::CreatePhysics() {
    // The model must already have its first mesh.
    const MeshData &mesh = *MeshData::Of(GetMeshData(0));
    const MeshPhysics *physics = mesh.GetPhysics();
    collision::IColSystem *system = common::g_interfaces.collision;
    if (!physics || !system) return;
    // A vehicle takes precedence: if the mesh describes one, no ragdoll is created.
    if (physics->vehicle) {
        SetPhysicsListener(system->CreateVehicle(this, physics->vehicle));
        GimFile::LogDiagnostics(mesh.GetName().c_str(), physics->vehicle.FindChild("ChasisBodys"));
    } else if (IsSkeletal()) {
        SetPhysicsListener(system->CreateRagdoll(this, physics->ragdoll.get()));
    }
    // A model without a skeleton may also describe a ragdoll, but has no bones for it.
    hasPhysics_ = GetPhysicsListener() || (physics->ragdoll && !IsSkeletal());
}

void Model::EnterColScene(IScene &scene) {
    // Catches up on a flag that was set outside a scene, when SetFlag had no list to put the model
    // on.
    if ((flags_ & kEnablePhysics) && HasPhysics()) Scene::Of(&scene)->GetOpenModels().SetListed(*this, true);
    if (collision_) collision_->EnterScene(scene);
}

void Model::LeaveColScene(IScene &scene) {
    if (flags_ & kEnablePhysics) Scene::Of(&scene)->GetOpenModels().SetListed(*this, false);
    if (auto *ragdoll = collision::IRagdoll::Of(*this)) ragdoll->StopRecorder();
    if (collision_) collision_->LeaveScene(scene);
}

bool Model::IsPhysicsEnable() const { return GetPhysicsListener() && GetPhysicsListener()->IsPhysicsActive(); }

void Model::SetPhysicsEnable(bool enable) {
    // Stopping an animation may destroy objects that its triggers have created.
    const GraphOperation operation;
    if (!GetPhysicsListener()) return;
    // A character is told before the listener is switched.
    if (ModelSkeletal *character = ModelSkeletal::Of(this)) character->OnPhysicsEnable(enable);
    GetPhysicsListener()->SetPhysicsActive(enable);
    if (collision_) collision_->ShowMesh();
}

} // namespace kivo::world
