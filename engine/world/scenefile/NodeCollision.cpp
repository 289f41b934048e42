/*
 * Merges the models of a scene node into one collision mesh, which then follows the node. Collect
 * gathers the triangles, Finalize prepares them once, and the node's callbacks put the mesh into
 * the collision scene, move it and take it out. After Collect, only the position changes.
 */
#include "engine/world/scenefile/NodeCollision.h"

#include "engine/collision/IColMesh.h"
#include "engine/collision/IColSystem.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/world/scene/Scene.h"

#include <utility>

namespace kivo::world {

using common::LogPrint;

std::unique_ptr<NodeCollision> NodeCollision::Collect(SceneNode &node) {
    collision::IColSystem *system = common::g_interfaces.collision;
    if (!system) {
        LogPrint(common::LogLevel::Info, "Collision information is unavailable, because collision.dll is not loaded!");
        return nullptr;
    }
    const double start = sys::GetTimeMs();
    collision::IColMesh &mesh = *system->CreateColMesh();
    // Takes over the mesh before it is filled, so that the destructor releases it if it turns out
    // to have no triangles.
    std::unique_ptr<NodeCollision> collision(new NodeCollision(mesh));
    mesh.AddNodeModels(node);
    // The callbacks below pass on only a position, so the rotation has to be set here.
    mesh.GetColObject()->SetRotation(node.GetRotation());
    LogPrint(common::LogLevel::Statistics, "Use %.2f ms to collect collision data, %d triangles",
             sys::GetTimeMs() - start, mesh.GetTriangleCount());
    return mesh.GetTriangleCount() > 0 ? std::move(collision) : nullptr;
}

NodeCollision::~NodeCollision() { mesh_.Release(); }

void NodeCollision::Finalize() {
    if (!std::exchange(isFinal_, true)) mesh_.Finalize();
}

void NodeCollision::OnAddToScene(Scene &scene, const math3d::Vector3 &position) {
    mesh_.GetColObject()->SetPosition(position);
    if (collision::ISceneCol *colScene = scene.GetColScene(true)) colScene->AddColObject(mesh_.GetColObject());
}

void NodeCollision::OnRemoveFromScene(Scene &) {
    // Asks the object and not the scene, because it was never added if there was no collision
    // scene.
    if (collision::ISceneCol *colScene = mesh_.GetColObject()->GetSceneCol())
        colScene->RemoveColObject(mesh_.GetColObject());
}

void NodeCollision::OnNodeMoved(const math3d::Vector3 &position) {
    collision::IColObject &object = *mesh_.GetColObject();
    object.SetPosition(position);
    if (object.GetSceneCol()) object.ForceUpdate();
}

} // namespace kivo::world
