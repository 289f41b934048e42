/*
 * Connects a scene to its terrain, navigation and collision modules. The navigation and collision
 * scenes are created on first demand and then reused, while the terrain is handed in from outside.
 * Callers must expect null from the getters, either because nothing has been created yet or
 * because the module is not there. Updates, debug drawing and moves are passed on to what exists.
 */
#include "engine/world/scene/SceneGround.h"

#include "engine/collision/IColMesh.h"
#include "engine/collision/IColSystem.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/log/LogPrint.h"
#include "engine/detour/IDetourSystem.h"
#include "engine/detour/ISceneDetour.h"
#include "engine/terrain/ITerrain.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"

#include <utility>

namespace kivo::world {

using common::g_interfaces;

void SceneGround::SetTerrain(terrain::ITerrain *terrain) {
    // To replace the terrain, first set null. Setting the same terrain again is allowed, and gives
    // it the scene's macros once more.
    if (terrain && terrain_ && terrain != terrain_) return common::LogError("Scene already has terrain in it!");
    terrain_ = terrain;
    if (terrain_) terrain_->SetMacros(scene_.GetMacros());
}

void SceneGround::SetTerrainVisible(bool visible) {
    if (terrain_) terrain_->SetVisible(visible);
}

detour::ISceneDetour *SceneGround::GetDetourScene(bool create) {
    if (detourScene_ || !create) return detourScene_;
    if (g_interfaces.detour) return detourScene_ = g_interfaces.detour->CreateSceneDetour(&scene_);
    common::LogWarning("IDetourSystem invalid, can't build collision detection for this scene");
    return nullptr;
}

collision::ISceneCol *SceneGround::GetColScene(bool create) {
    if (colScene_ || !create) return colScene_;
    if (!g_interfaces.collision) {
        common::LogWarning("IColSystem invalid, can't build collision detection for this scene");
        return nullptr;
    }
    colScene_ = g_interfaces.collision->CreateSceneCol();
    colScene_->WaitForUpdates();
    return colScene_;
}

bool SceneGround::BuildColScene() {
    // GetColScene also fills `colScene_`, which the last line of this method relies on.
    if (!g_interfaces.collision || !GetColScene(true)) return false;
    const common::Held<collision::IColMesh> mesh(g_interfaces.collision->CreateColMesh());
    mesh->AddSceneModels(scene_);
    mesh->Finalize();
    return colScene_->AddColObject(mesh->GetColObject());
}

void SceneGround::ReleaseColScene() {
    // The collision scene itself stays, so pointers from GetColScene remain usable and a later
    // build adds to the same one.
    if (colScene_) colScene_->RemoveAllColObjects();
}

void SceneGround::TriggerOpenModels(const AABB &box) {
    const GraphOperation operation;
    openModels.Trigger(box, scene_.GetClock());
}

void SceneGround::Update(float milliseconds) {
    if (!openModels.IsEmpty()) openModels.CloseDue(scene_.GetClock());
    // Collisions count in seconds: 16 milliseconds become 0.016.
    if (colScene_) colScene_->Update(milliseconds * 0.001f);
}

void SceneGround::DrawDebug() {
    if (colScene_) colScene_->DrawDebug();
    if (detourScene_) detourScene_->DebugRender();
}

void SceneGround::MoveWithScene(const math3d::Vector3 &offset) {
    if (colScene_) colScene_->MoveWithScene(offset);
}

void SceneGround::VisitScripts(python::Visitor &visit) const {
    if (colScene_ && !colScene_->GetScriptLink().ShowRetained(visit)) colScene_->VisitScripts(visit);
}

void SceneGround::End() {
    if (terrain_) terrain_->Release();
    // The pointer is cleared before the release, so that a call to GetDetourScene(false) during it
    // returns null instead of a scene that is going away.
    if (detourScene_) std::exchange(detourScene_, nullptr)->Release();
}

} // namespace kivo::world
