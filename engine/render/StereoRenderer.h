#pragma once

#include "engine/render/Renderer.h"

namespace kivo::render {

// Draws each frame's steps twice, into the left and the right half of the window. It takes the plain renderer's place;
// the two can't be initialised at once.
class StereoRenderer final : public Renderer {
public:
    static StereoRenderer &Instance();

private:
    StereoRenderer() = default;
    void RunRenderSteps() override;
};

} // namespace kivo::render
