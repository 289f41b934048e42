#include "engine/collision/IColMesh.h"
#include "engine/collision/IColSystem.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using common::g_interfaces;

collision::ISceneCol *Scene::GetColScene(bool create) {
    if (colScene_ || !create) return colScene_;
    if (g_interfaces.collision) return colScene_ = g_interfaces.collision->CreateSceneCol();
    common::LogWarning("IColSystem invalid, can't build collision detection for this scene");
    return nullptr;
}

void Scene::ReleaseColScene() {
    if (colScene_) colScene_->RemoveAllColObjects();
}

bool Scene::BuildColScene() {
    if (!g_interfaces.collision || !GetColScene(true)) return false;
    const common::Held<collision::IColMesh> mesh(g_interfaces.collision->CreateColMesh());
    mesh->AddSceneModels(*this);
    mesh->Finalize();
    return colScene_->AddColObject(mesh->GetColObject());
}

void Scene::TriggerOpenModels(const AABB &box) {
    const GraphOperation operation;
    openModels_.Trigger(box, sys::GetTimeMs());
}

void Scene::UpdatePhysics(float milliseconds) {
    if (!openModels_.IsEmpty()) openModels_.CloseDue(sys::GetTimeMs());
    if (colScene_ && !g_interfaces.collision->IsPhysicsThreadEnabled()) colScene_->Update(milliseconds * 0.001f);
}

} // namespace kivo::world
