#pragma once

#include "uikit/node/Camera.h"

namespace cocos2d {

// The root of what the director shows. It is placed like a layer.
class Scene : public Node {
public:
    static Scene *create() { return makeAutoreleased<Scene>(); }
    Scene();

    // It is no child of the scene.
    Camera *getDefaultCamera() const { return _defaultCamera; }
    // Those in the tree, from the top down, and then the default one.
    std::vector<RefPtr<Camera>> getCameras() const;
    // Visits and draws the scene once for each visible camera. An ordinary frame does without cameras, and so without
    // this.
    void render(IRenderer *renderer);

protected:
    Node *createCloneInstance() const override { return create(); }

private:
    RefPtr<Camera> _defaultCamera;
};

} // namespace cocos2d
