#pragma once

#include "engine/world/objects/CameraShakeSet.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/space/SpaceObject.h"

#include <memory>

namespace kivo::world {

// Connects a render camera to the scene graph: the view follows every move of the node immediately.
class Camera final : public SpaceObject<ICamera> {
public:
    static Camera *Of(ICamera *camera) { return static_cast<Camera *>(camera); }

    CameraShakeSet &GetShakes() { return shakes_; }

    const char *GetTypeName() const override { return "Camera"; }
    uint32_t GetTypeId() const override { return TypeId::kCamera; }
    bool NeedsUpdate() const override { return true; }
    void Update() override;
    void OnMoved() override { UpdateView(); }
    void OnLeaveScene(IScene &scene) override;

    render::ICameraBase &GetRenderCamera() const override { return *camera_; }
    void SetPerspect(float fov, float aspect, float zNear, float zFar) override;
    void SetOrtho(float width, float height, float zNear, float zFar) override;
    bool IsOrtho() const override;
    float GetFov() const override;
    void SetAspect(float aspect) override;
    float GetAspect() const override;
    void SetNearFar(float zNear, float zFar) override;
    void GetNearFar(float &zNear, float &zFar) const override;
    void SetProjectionMatrix(const math3d::Matrix &projection) override;
    const math3d::Matrix &GetProjectionMatrix() const override;
    const ViewFrustum &GetFrustum() const override;
    void SetLookAt(const math3d::Vector3 &point) override { lookAt_ = point; }
    const math3d::Vector3 &GetLookAt() const override { return lookAt_; }

    void RotateX(float angle, float distance) override { Orbit(0, angle, distance); }
    void RotateY(float angle, float distance) override { Orbit(1, angle, distance); }
    void SetViewMatrix(const math3d::Matrix &view) override;
    const math3d::Matrix &GetNodeInverseWorldMatrix() const override;
    void WorldToCamera(const math3d::Vector3 &point, math3d::Vector3 &out) const override;
    void CameraToWorld(const math3d::Vector3 &point, math3d::Vector3 &out) const override;
    bool WorldToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) override;
    void ScreenToWorld(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const override;

private:
    friend class CameraFactory;

    Camera();
    ~Camera() override;

    // Returns the camera's node. If there is none, logs an error and returns null.
    ISpaceNode *RequireNode() const;
    void Orbit(int axis, float angle, float distance);
    void UpdateView();

    std::unique_ptr<render::ICameraBase> camera_;
    CameraShakeSet shakes_;
    float baseFov_ = 45; // without shakes
    math3d::Vector3 lookAt_;
};

} // namespace kivo::world
