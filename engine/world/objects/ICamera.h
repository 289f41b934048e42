#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/space/ISpaceObject.h"

namespace kivo {
class ViewFrustum;
}
namespace kivo::render {
class ICameraBase;
}

namespace kivo::world {

// Looks along the z axis of its node. By default, it sees 45 degrees, from 0.1 to 10000, with the aspect ratio of the
// window.
class ICamera : public ISpaceObject {
public:
    virtual render::ICameraBase &GetRenderCamera() const = 0;

    // `fov` is the vertical field of view in degrees. A near or far plane that is not above 0.0001 is ignored.
    virtual void SetPerspect(float fov, float aspect, float zNear, float zFar) = 0;
    virtual void SetOrtho(float width, float height, float zNear, float zFar) = 0;
    virtual bool IsOrtho() const = 0;
    virtual float GetFov() const = 0; // including shakes
    virtual void SetAspect(float aspect) = 0;
    virtual float GetAspect() const = 0;
    virtual void SetNearFar(float zNear, float zFar) = 0;
    virtual void GetNearFar(float &zNear, float &zFar) const = 0;
    virtual void SetProjectionMatrix(const math3d::Matrix &projection) = 0;
    virtual const math3d::Matrix &GetProjectionMatrix() const = 0;
    virtual const ViewFrustum &GetFrustum() const = 0;

    // Only stored. It does not rotate the camera.
    virtual void SetLookAt(const math3d::Vector3 &point) = 0;
    virtual const math3d::Vector3 &GetLookAt() const = 0;

    // The functions below do nothing if the camera has no node.

    // Rotates the camera around the point `distance` ahead of it, on its own x or y axis. Radians.
    virtual void RotateX(float angle, float distance) = 0;
    virtual void RotateY(float angle, float distance) = 0;
    virtual void SetViewMatrix(const math3d::Matrix &view) = 0;
    virtual const math3d::Matrix &GetNodeInverseWorldMatrix() const = 0; // the identity without a node
    virtual void WorldToCamera(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;
    virtual void CameraToWorld(const math3d::Vector3 &point, math3d::Vector3 &out) const = 0;
    // Pixels of the render target with that id. False for a point behind the camera.
    virtual bool WorldToScreen(const math3d::Vector3 &point, math3d::Vector2 &pixel, uint8_t target) = 0;
    // The ray starts on the near plane, and its vector reaches the far one.
    virtual void ScreenToWorld(const math3d::Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const = 0;
};

} // namespace kivo::world
