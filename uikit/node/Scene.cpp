/*
 * Draws a tree of nodes once per visible camera, each time with that camera's projection on the
 * director's stack. The list of cameras is collected beforehand and holds references, so callbacks
 * during drawing may change the tree.
 */
#include "uikit/node/Scene.h"

#include "uikit/base/Director.h"
#include "uikit/node/Layer.h"
#include "uikit/render/IRenderer.h"

namespace cocos2d {

namespace {

void collectCameras(const Node &parent, std::vector<RefPtr<Camera>> &cameras) {
    for (Node *child : parent.getChildren()) {
        if (auto *camera = dynamic_cast<Camera *>(child)) cameras.emplace_back(camera);
        collectCameras(*child, cameras);
    }
}

} // namespace

Scene::Scene() : _defaultCamera(makeRef<Camera>()) { coverWindow(*this); }

std::vector<RefPtr<Camera>> Scene::getCameras() const {
    std::vector<RefPtr<Camera>> cameras;
    collectCameras(*this, cameras);
    // The default camera may also have been added to the tree. It is still listed once, and last.
    std::erase(cameras, _defaultCamera);
    cameras.push_back(_defaultCamera);
    return cameras;
}

void Scene::render(IRenderer *renderer) {
    constexpr auto kProjection = MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION;
    const RefPtr self(this);
    const RefPtr director(Director::getInstance());
    for (Camera *camera : getCameras()) {
        if (!camera->isVisible()) continue;
        const Camera::Visit visiting(*camera);
        director->pushMatrix(kProjection);
        director->loadMatrix(kProjection, camera->getViewProjectionMatrix());
        visit(renderer, Mat4::IDENTITY, 0);
        // Must run before the projection is popped and the next camera starts, so that each
        // camera's commands are drawn on their own.
        renderer->render();
        director->popMatrix(kProjection);
    }
}

} // namespace cocos2d
