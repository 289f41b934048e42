// A scene's mirrors and plants.

#include "engine/world/mirror/IMirror.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/vegetation/VegetationMgr.h"

namespace kivo::world {

IMirror *Scene::FindMirror(const char *uuid) const { return static_cast<IMirror *>(mirrors_->FindObject(uuid)); }
void Scene::EnableMirrorReflect(int mode) { mirrors_->SetReflectMode(mode); }
int Scene::IsMirrorReflectEnabled() const { return mirrors_->GetReflectMode(); }
void Scene::SetMirrorCullCenter(const math3d::Vector3 &center) { mirrors_->cullCenter = center; }
const math3d::Vector3 &Scene::GetMirrorCullCenter() const { return mirrors_->cullCenter; }
void Scene::SetMirrorCullRadius(float radius) { mirrors_->cullRadius = radius; }
float Scene::GetMirrorCullRadius() const { return mirrors_->cullRadius; }

void Scene::EnableVegetation(bool enable) { vegetation_->isEnabled = enable; }
bool Scene::IsVegetationEnabled() const { return vegetation_->isEnabled; }

} // namespace kivo::world
