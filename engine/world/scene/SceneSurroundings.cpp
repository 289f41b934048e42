// Mirrors and vegetation of a scene.

#include "engine/world/mirror/IMirror.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/vegetation/VegetationMgr.h"

namespace kivo::world {

IMirror *Scene::FindMirror(const char *uuid) const {
    return static_cast<IMirror *>(managers_.mirrors->FindObject(uuid));
}
void Scene::EnableMirrorReflect(int mode) { managers_.mirrors->SetReflectMode(mode); }
int Scene::IsMirrorReflectEnabled() const { return managers_.mirrors->GetReflectMode(); }
void Scene::SetMirrorCullCenter(const math3d::Vector3 &center) { managers_.mirrors->cullCenter = center; }
const math3d::Vector3 &Scene::GetMirrorCullCenter() const { return managers_.mirrors->cullCenter; }
void Scene::SetMirrorCullRadius(float radius) { managers_.mirrors->cullRadius = radius; }
float Scene::GetMirrorCullRadius() const { return managers_.mirrors->cullRadius; }

void Scene::EnableVegetation(bool enable) { managers_.vegetation->isEnabled = enable; }
bool Scene::IsVegetationEnabled() const { return managers_.vegetation->isEnabled; }

} // namespace kivo::world
