#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo {
class ViewFrustum;
}

namespace kivo::render {

struct Viewport;

struct CameraRelativeView {
    // Rounded to whole units, so that equal positions are still equal after it has been subtracted.
    math3d::Vector3 origin;
    math3d::Matrix view;
};

// The view of a scene. The camera looks along +z, and depth in clip space goes from 0 to 1. Angles are in degrees, and
// pixels count from the top left. A new camera has identity matrices, and its clip planes are at 1 and 10000. Main
// thread.
class ICameraBase {
public:
    virtual ~ICameraBase() = default;

    // --- Projection

    // `fov` is the vertical angle, `aspect` is width divided by height. A plane that is not above 0.0001 is ignored:
    // the old one stays.
    virtual void SetPerspective(float fov, float aspect, float zNear, float zFar) = 0;
    virtual void SetOrtho(float width, float height, float zNear, float zFar) = 0;
    virtual bool IsOrtho() const = 0;
    // Also switches to a perspective projection.
    virtual void SetAspect(float aspect) = 0;
    virtual float GetAspect() const = 0;
    virtual float GetFov() const = 0;
    // `zFar` is limited to 1000000.
    virtual void SetZRange(float zNear, float zFar) = 0;
    virtual void GetZRange(float &zNear, float &zFar) const = 0;
    // Derives the kind of projection and all its values from the matrix.
    virtual void SetProjectionMatrix(const math3d::Matrix &projection) = 0;
    virtual const math3d::Matrix &GetProjectionMatrix() const = 0;

    // --- Position. Each of the two matrices is the inverse of the other

    virtual void SetViewMatrix(const math3d::Matrix &view) = 0;
    virtual const math3d::Matrix &GetViewMatrix() const = 0;
    virtual void SetWorldMatrix(const math3d::Matrix &world) = 0;
    virtual const math3d::Matrix &GetWorldMatrix() const = 0;

    // --- Camera shake and zoom. They change what is drawn, but neither culling nor the conversions below

    virtual void SetPreViewMatrix(const math3d::Matrix &preView) = 0;
    // Divides the field of view.
    virtual void SetZoom(float zoom) = 0;
    virtual const math3d::Matrix &GetFinalViewMatrix() const = 0;
    virtual const math3d::Matrix &GetFinalProjectionMatrix() const = 0;
    // The view matrix (the final one if `isFinal`) for positions relative to a point near the camera. Far from the
    // world's origin, it is exact, while the other matrices have rounding errors.
    virtual CameraRelativeView GetCameraRelativeView(bool isFinal) const = 0;

    // --- Culling

    virtual ViewFrustum &GetFrustum() = 0;
    // Call after changing the frustum, so that the next GetFrustum builds it again.
    virtual void InvalidateFrustum() = 0;

    // --- Conversion of positions. `target` is the id of a render target, 0 for the current one. If there is no such
    // target, nothing is written

    virtual math3d::Vector3 WorldToCamera(const math3d::Vector3 &point) const = 0;
    virtual math3d::Vector3 CameraToWorld(const math3d::Vector3 &point) const = 0;
    // All four return false and negate the pixel if the point is behind the camera.
    virtual bool CameraToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel,
                                const Viewport &viewport) const = 0;
    virtual bool WorldToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel,
                               const Viewport &viewport) const = 0;
    virtual bool CameraToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const = 0;
    virtual bool WorldToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const = 0;
    // Returns the points under the pixel on the near plane and on the far plane, in camera space.
    virtual void ScreenToCameraPoints(const math3d::Vector2 &pixel, math3d::Vector3 &nearPoint,
                                      math3d::Vector3 &farPoint, uint8_t target) const = 0;
    // The same in world space: the ray starts on the near plane, and its vector ends on the far plane.
    virtual void ScreenToRay(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const = 0;
};

} // namespace kivo::render
