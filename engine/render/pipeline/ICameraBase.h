#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo {
class ViewFrustum;
}

namespace kivo::render {

struct Viewport;

struct NearView {
    math3d::Vector3 origin; // in whole units, so that places which are equal stay so when it is taken from them
    math3d::Matrix view;
};

// How a scene is looked at. The camera looks along +z, depth in clip space goes from 0 to 1, angles are in degrees and
// pixels count from the top left. A new one has identity matrices and the planes 1 and 10000. Main thread.
class ICameraBase {
public:
    virtual ~ICameraBase() = default;

    // --- Projection

    // `fov` is vertical, `aspect` width by height. A plane that is not above 0.0001 stays where it is.
    virtual void SetPerspective(float fov, float aspect, float zNear, float zFar) = 0;
    virtual void SetOrtho(float width, float height, float zNear, float zFar) = 0;
    virtual bool IsOrtho() const = 0;
    // Makes the camera a perspective one.
    virtual void SetAspect(float aspect) = 0;
    virtual float GetAspect() const = 0;
    virtual float GetFov() const = 0;
    // The far plane is at 1000000 at most.
    virtual void SetZRange(float zNear, float zFar) = 0;
    virtual void GetZRange(float &zNear, float &zFar) const = 0;
    // The kind of projection and its values are read from the matrix.
    virtual void SetProjectionMatrix(const math3d::Matrix &projection) = 0;
    virtual const math3d::Matrix &GetProjectionMatrix() const = 0;

    // --- Place. Each of the two matrices is the other's inverse

    virtual void SetViewMatrix(const math3d::Matrix &view) = 0;
    virtual const math3d::Matrix &GetViewMatrix() const = 0;
    virtual void SetWorldMatrix(const math3d::Matrix &world) = 0;
    virtual const math3d::Matrix &GetWorldMatrix() const = 0;

    // --- Shaking and zooming. They change what is drawn, but neither culling nor the mappings below

    virtual void SetPreViewMatrix(const math3d::Matrix &preView) = 0;
    // Divides the field of view.
    virtual void SetZoom(float zoom) = 0;
    virtual const math3d::Matrix &GetFinalViewMatrix() const = 0;
    virtual const math3d::Matrix &GetFinalProjectionMatrix() const = 0;
    // The view matrix, final or not, for places that count from a point near the camera. It is exact where the others
    // are rounded, far from the world's origin.
    virtual NearView GetNearView(bool isFinal) const = 0;

    // --- Culling

    virtual ViewFrustum &GetFrustum() = 0;
    // After somebody has changed it: the next GetFrustum builds it again.
    virtual void InvalidateFrustum() = 0;

    // --- Mappings. A target is given by its id, 0 for the current one; without such a target nothing is written

    virtual math3d::Vector3 WorldToCamera(const math3d::Vector3 &point) const = 0;
    virtual math3d::Vector3 CameraToWorld(const math3d::Vector3 &point) const = 0;
    // All four answer false, with the pixel negated, for a point behind the camera.
    virtual bool CameraToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel,
                                const Viewport &viewport) const = 0;
    virtual bool WorldToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel,
                               const Viewport &viewport) const = 0;
    virtual bool CameraToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const = 0;
    virtual bool WorldToTargetScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) const = 0;
    // What lies under the pixel on the near and on the far plane.
    virtual void ScreenToCameraPoints(const math3d::Vector2 &pixel, math3d::Vector3 &nearPoint,
                                      math3d::Vector3 &farPoint, uint8_t target) const = 0;
    // The same in the world: the ray starts on the near plane and its vector reaches the far one.
    virtual void ScreenToRay(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const = 0;
};

} // namespace kivo::render
