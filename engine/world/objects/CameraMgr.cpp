#include "engine/world/objects/CameraMgr.h"

#include "engine/world/objects/Camera.h"
#include "engine/world/scene/Scene.h"

namespace kivo::world {

CameraFactory &CameraFactory::Instance() {
    static auto &factory = *new CameraFactory;
    return factory;
}

Camera *CameraFactory::CreateCamera() {
    auto *camera = new Camera;
    Adopt(*camera);
    return camera;
}

bool CameraMgr::SetActiveCamera(ICamera *camera) {
    GraphOperation operation;
    if (camera && !camera->GetSpaceNode() && !scene_.AddObject(camera)) {
        common::LogError("Unable to add camera into scene");
        return false;
    }
    if (camera && camera->GetSpaceNode()->GetScene() != &scene_) {
        common::LogError("Scene::SetActiveCamera failed: camera is not in the scene!");
        return false;
    }
    active_ = camera;
    return true;
}

void CameraMgr::OnCameraLeave(const ISpaceObject &camera) {
    if (active_ == &camera) active_ = nullptr;
}

} // namespace kivo::world
