#include "uikit/node/Camera.h"

#include "uikit/base/Director.h"

namespace cocos2d {

namespace {

const Camera *g_visitingCamera = nullptr;

} // namespace

Camera *Camera::createPerspective(float verticalDegrees, float aspectRatio, float nearPlane, float farPlane) {
    Camera *camera = create();
    camera->_projection = Mat4::createPerspective(verticalDegrees, aspectRatio, nearPlane, farPlane);
    return camera;
}

Camera *Camera::createOrthographic(float width, float height, float nearPlane, float farPlane) {
    Camera *camera = create();
    camera->_projection = Mat4::createOrthographicOffCenter(0, width, 0, height, nearPlane, farPlane);
    return camera;
}

const Camera *Camera::getVisitingCamera() { return g_visitingCamera; }

void Camera::setVisitingCamera(const Camera *camera) {
    g_visitingCamera = camera;
    s_visitingCameraFlags = camera ? uint16_t(camera->_cameraFlag) : 0;
}

Mat4 Camera::getProjectionMatrix() const {
    return _projection.value_or(Director::getInstance()->getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION));
}

Mat4 Camera::getViewMatrix() const {
    Mat4 view = getNodeToWorldTransform();
    return view.inverse() ? view : Mat4::IDENTITY;
}

void Camera::copyProperties(const Node &source) {
    Node::copyProperties(source);
    const auto &camera = static_cast<const Camera &>(source);
    _projection = camera._projection;
    _cameraFlag = camera._cameraFlag;
}

} // namespace cocos2d
