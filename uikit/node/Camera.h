#pragma once

#include "uikit/node/Node.h"

#include <optional>

namespace cocos2d {

// A camera sees the nodes whose camera mask contains its flag. Scripts use these numbers.
enum class CameraFlag : uint16_t {
    DEFAULT = 1,
    USER1 = 1 << 1,
    USER2 = 1 << 2,
    USER3 = 1 << 3,
    USER4 = 1 << 4,
    USER5 = 1 << 5,
    USER6 = 1 << 6,
    USER7 = 1 << 7,
    USER8 = 1 << 8,
};

// A view of a scene, from the camera's position along its negative z axis. Only Scene::render() uses cameras.
class Camera : public Node {
public:
    // Uses the director's projection: at the origin, the camera shows the same as a frame without cameras.
    static Camera *create() { return makeAutoreleased<Camera>(); }
    static Camera *createPerspective(float verticalDegrees, float aspectRatio, float nearPlane, float farPlane);
    // Shows `width` points to the right of the camera's position, and `height` points above it.
    static Camera *createOrthographic(float width, float height, float nearPlane, float farPlane);
    // Null outside Scene::render.
    static const Camera *getVisitingCamera();

    void setCameraFlag(CameraFlag flag) { _cameraFlag = flag; }
    CameraFlag getCameraFlag() const { return _cameraFlag; }
    Mat4 getProjectionMatrix() const;
    Mat4 getViewMatrix() const;
    Mat4 getViewProjectionMatrix() const { return getProjectionMatrix() * getViewMatrix(); }

    // Makes a camera the visiting one during the lifetime of this object.
    class Visit {
    public:
        explicit Visit(const Camera &camera) : _outer(getVisitingCamera()) { setVisitingCamera(&camera); }
        ~Visit() { setVisitingCamera(_outer); }
        Visit(const Visit &) = delete;
        Visit &operator=(const Visit &) = delete;

    private:
        const Camera *const _outer;
    };

protected:
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    static void setVisitingCamera(const Camera *camera);

    std::optional<Mat4> _projection; // if empty, the director's
    CameraFlag _cameraFlag = CameraFlag::DEFAULT;
};

} // namespace cocos2d
