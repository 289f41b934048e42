#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::world {

class Camera;
class ICamera;
class Scene;

class CameraFactory final : public ObjectFactory {
public:
    static CameraFactory &Instance();
    // Without a node; the caller owns it.
    Camera *CreateCamera();

private:
    CameraFactory() : ObjectFactory("Camera", "camera") {}
};

// A scene's cameras, and the one through which it is seen.
class CameraMgr final : public SimpleMgr {
public:
    explicit CameraMgr(Scene &scene) : SimpleMgr("Camera"), scene_(scene) {}

    // Null leaves the scene without. A camera that has no node is added to the scene first.
    bool SetActiveCamera(ICamera *camera);
    ICamera *GetActiveCamera() const { return active_; }

    // A camera that leaves is not active any more.
    void OnCameraLeave(const ISpaceObject &camera);

private:
    Scene &scene_;
    ICamera *active_ = nullptr;
};

} // namespace kivo::world
