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
    // Creates a camera without a node. The caller owns it.
    Camera *CreateCamera();

private:
    CameraFactory() : ObjectFactory("Camera", "camera") {}
};

// The cameras of a scene, one of which can be the active one.
class CameraMgr final : public SimpleMgr {
public:
    explicit CameraMgr(Scene &scene) : SimpleMgr("Camera"), scene_(scene) {}

    // Null leaves the scene without an active camera. A camera without a node is added to the scene first.
    bool SetActiveCamera(ICamera *camera);
    ICamera *GetActiveCamera() const { return active_; }

    // If the active camera leaves the scene, there is none anymore.
    void OnCameraLeave(const ISpaceObject &camera);

private:
    Scene &scene_;
    ICamera *active_ = nullptr;
};

} // namespace kivo::world
