#pragma once

#include "engine/render/pipeline/ISceneContext.h"

#include <memory>

namespace kivo::render {

class ILightBase;
class IPrimitives;
class IRenderer;

// What a game shows as long as there are no worlds to draw: a lit cube with the picture cube\cube.png of its resources.
class TurningCube {
public:
    // Null when the game has no such picture.
    static std::unique_ptr<TurningCube> Load(IRenderer &renderer);

    explicit TurningCube(IRenderer &renderer);
    ~TurningCube();
    // Between BeginFrame and Render.
    void Queue();

private:
    IRenderer &renderer_;
    const std::unique_ptr<ISceneContext> scene_;
    const std::unique_ptr<ICameraBase> camera_;
    const std::unique_ptr<ILightBase> sun_;
    SceneEnvironment environment_{.background = 0xff202830, .ambient = {0.38f, 0.4f, 0.46f, 1}};
    IPrimitives &cube_;
};

} // namespace kivo::render
