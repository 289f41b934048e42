/*
 * Declares the camera that scenes and draws use through ICameraBase, together with its cached
 * matrices. The world matrix and the projection are the source; the view, the final matrices and
 * the frustum are derived from them, each guarded by a flag that must be reset when its source
 * changes. Some const getters fill these caches, so they write to the object too.
 */
#pragma once

#include "engine/math3d/ViewFrustum.h"
#include "engine/render/pipeline/ICameraBase.h"

namespace kivo::render {

// A copyable value.
class CameraBase final : public ICameraBase {
public:
    void SetPerspective(float fov, float aspect, float zNear, float zFar) override;
    void SetOrtho(float width, float height, float zNear, float zFar) override;
    bool IsOrtho() const override { return ortho_; }
    // Goes through SetPerspective, so an orthographic camera becomes a perspective one.
    void SetAspect(float aspect) override { SetPerspective(fov_, aspect, zNear_, zFar_); }
    float GetAspect() const override { return aspect_; }
    float GetFov() const override { return fov_; }
    void SetZRange(float zNear, float zFar) override;
    void GetZRange(float &zNear, float &zFar) const override { zNear = zNear_, zFar = zFar_; }
    void SetProjectionMatrix(const math3d::Matrix &projection) override;
    const math3d::Matrix &GetProjectionMatrix() const override { return projection_; }

    void SetViewMatrix(const math3d::Matrix &view) override;
    const math3d::Matrix &GetViewMatrix() const override;
    void SetWorldMatrix(const math3d::Matrix &world) override;
    const math3d::Matrix &GetWorldMatrix() const override { return world_; }

    void SetPreViewMatrix(const math3d::Matrix &preView) override;
    void SetZoom(float zoom) override;
    const math3d::Matrix &GetFinalViewMatrix() const override;
    const math3d::Matrix &GetFinalProjectionMatrix() const override;
    CameraRelativeView GetCameraRelativeView(bool isFinal) const override;

    ViewFrustum &GetFrustum() override;
    // GetFrustum hands out a mutable reference. After this call, the next GetFrustum builds the
    // frustum from the matrices again.
    void InvalidateFrustum() override { frustumValid_ = false; }

    math3d::Vector3 WorldToCamera(const math3d::Vector3 &point) const override;
    math3d::Vector3 CameraToWorld(const math3d::Vector3 &point) const override;
    bool CameraToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, const Viewport &viewport) const override;
    bool WorldToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, const Viewport &viewport) const override;
    bool CameraToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const override;
    bool WorldToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const override;
    void ScreenToCameraPoints(const math3d::Vector2 &pixel, math3d::Vector3 &nearPoint, math3d::Vector3 &farPoint,
                              uint8_t target) const override;
    void ScreenToRay(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const override;

private:
    void SetClipPlanes(float zNear, float zFar);
    math3d::Matrix MakePerspective(float fov) const;
    void BuildProjection();
    // Must follow every change of world_, view_ or projection_. The pre-view matrix and zoom set
    // dirty_ alone, since the frustum does not depend on them.
    void OnChanged();
    void UpdateFinalMatrices() const;
    bool FindCameraPoints(const math3d::Vector2 &pixel, math3d::Vector3 &nearPoint, math3d::Vector3 &farPoint,
                          uint8_t target) const;

    // A camera may be moved many times per frame, so everything that depends on its position is computed on demand.
    math3d::Matrix world_ = math3d::kIdentity, projection_ = world_, preView_ = world_;
    // The inverse of world_ while viewValid_ is true. Both start as the identity, so the flag can
    // start as true.
    mutable math3d::Matrix view_ = world_;
    mutable bool viewValid_ = true;
    float zoom_ = 1;
    // Meaningful only while dirty_ is false; read them through their getters.
    mutable math3d::Matrix finalView_, finalProjection_;
    mutable bool dirty_ = true; // the final matrices are out of date

    bool ortho_ = false;
    // The size of the visible area in camera units, used only while ortho_ is true.
    float orthoWidth_ = 2, orthoHeight_ = 2;
    // The vertical field of view in degrees, and width divided by height. projection_ starts as
    // the identity and is not built from these values until a projection setter runs.
    float fov_ = 90, aspect_ = 1;
    float zNear_ = 1, zFar_ = 10000;

    bool frustumValid_ = false;
    ViewFrustum frustum_;
};

} // namespace kivo::render
