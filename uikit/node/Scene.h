#pragma once

#include "uikit/node/Camera.h"

namespace cocos2d {

// The root of what the director shows. It is placed like a layer.
class Scene : public Node {
public:
    static Scene *create() { return makeAutoreleased<Scene>(); }
    Scene();

    // Not a child of the scene.
    Camera *getDefaultCamera() const { return _defaultCamera; }
    // The cameras in the tree, parents first, followed by the default camera.
    std::vector<RefPtr<Camera>> getCameras() const;
    // Draws the scene once for each visible camera. Normal frames use neither cameras nor this function.
    void render(IRenderer *renderer);

protected:
    Node *createCloneInstance() const override { return create(); }

private:
    RefPtr<Camera> _defaultCamera;
};

} // namespace cocos2d
