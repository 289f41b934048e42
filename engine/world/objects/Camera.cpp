#include "engine/world/objects/Camera.h"

#include "engine/math3d/Line.h"
#include "engine/math3d/Matrix.h"
#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/objects/CameraMgr.h"

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector3;

Camera::Camera() : camera_(common::g_interfaces.renderer->CreateCamera()) {
    int32_t width = 0, height = 0;
    common::g_interfaces.renderer->GetBackBufferSize(width, height);
    camera_->SetPerspective(baseFov_, width > 0 && height > 0 ? float(width) / float(height) : 1, 0.1f, 10000);
}

Camera::~Camera() { CameraFactory::Instance().RemoveLive(*this); }

void Camera::Update() {
    shakes_.AccumulateShakes();
    if (!shakes_.IsShakeNeutral()) UpdateView();
}

// Whatever shakes the camera may stay behind in a scene that is no longer updated, and would never stop.
void Camera::OnLeaveScene(IScene &scene) {
    shakes_.StopAllShakes();
    SpaceObject::OnLeaveScene(scene);
}

void Camera::UpdateView() {
    if (!GetSpaceNode()) return;
    const CameraShakeState &shake = shakes_.GetState();
    Matrix world = GetSpaceNode()->GetWorldMatrix();
    world.SetRow(3, world.GetRow(3) + shake.offset);
    camera_->SetWorldMatrix(world);
    if (!camera_->IsOrtho()) camera_->SetPerspective(shake.fovFactor * baseFov_, camera_->GetAspect(), 0, 0);
    camera_->InvalidateFrustum();
    shakes_.MarkApplied();
}

void Camera::SetPerspect(float fov, float aspect, float zNear, float zFar) {
    camera_->SetPerspective(fov, aspect, zNear, zFar);
    baseFov_ = fov;
}

void Camera::SetProjectionMatrix(const Matrix &projection) {
    camera_->SetProjectionMatrix(projection);
    baseFov_ = camera_->GetFov();
}

void Camera::SetOrtho(float width, float height, float zNear, float zFar) {
    camera_->SetOrtho(width, height, zNear, zFar);
}

bool Camera::IsOrtho() const { return camera_->IsOrtho(); }
float Camera::GetFov() const { return camera_->GetFov(); }
void Camera::SetAspect(float aspect) { camera_->SetAspect(aspect); }
float Camera::GetAspect() const { return camera_->GetAspect(); }
void Camera::SetNearFar(float zNear, float zFar) { camera_->SetZRange(zNear, zFar); }
void Camera::GetNearFar(float &zNear, float &zFar) const { camera_->GetZRange(zNear, zFar); }
const Matrix &Camera::GetProjectionMatrix() const { return camera_->GetProjectionMatrix(); }
const ViewFrustum &Camera::GetFrustum() const { return camera_->GetFrustum(); }

ISpaceNode *Camera::RequireNode() const {
    if (!GetSpaceNode()) common::LogError("Camera::RotateX failed: camera has no space node!");
    return GetSpaceNode();
}

void Camera::Orbit(int axis, float angle, float distance) {
    ISpaceNode *node = RequireNode();
    if (!node) return;
    const math3d::Matrix3 &axes = node->GetRotation();
    node->RotateAround({node->GetPosition() + axes.GetRow(2) * distance, axes.GetRow(axis)}, angle);
}

void Camera::SetViewMatrix(const Matrix &view) {
    if (GetSpaceNode()) GetSpaceNode()->SetWorldMatrix(Inverted(view));
}

const Matrix &Camera::GetNodeInverseWorldMatrix() const {
    return GetSpaceNode() ? GetSpaceNode()->GetInverseWorldMatrix() : math3d::kIdentity;
}

void Camera::WorldToCamera(const Vector3 &point, Vector3 &out) const {
    if (const ISpaceNode *node = RequireNode()) node->WorldToLocal(point, out);
}

void Camera::CameraToWorld(const Vector3 &point, Vector3 &out) const {
    if (const ISpaceNode *node = RequireNode()) node->LocalToWorld(point, out);
}

bool Camera::WorldToScreen(const Vector3 &point, math3d::Vector2 &pixel, uint8_t target) {
    if (!GetSpaceNode()) return false;
    UpdateView();
    Vector3 seen;
    WorldToCamera(point, seen);
    return camera_->CameraToTargetScreen(seen, pixel, target);
}

void Camera::ScreenToWorld(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const {
    if (!GetSpaceNode()) return;
    Vector3 nearPoint, farPoint;
    camera_->ScreenToCameraPoints(pixel, nearPoint, farPoint, target);
    CameraToWorld(nearPoint, ray.start);
    CameraToWorld(farPoint, farPoint);
    ray.vector = farPoint - ray.start;
}

} // namespace kivo::world
