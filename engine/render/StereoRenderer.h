#pragma once

#include "engine/render/Renderer.h"

namespace kivo::render {

// Draws the steps of each frame twice, into the left and the right half of the window. Used instead of the normal
// renderer: only one of them can be initialized at a time.
class StereoRenderer final : public Renderer {
public:
    static StereoRenderer &Instance();

private:
    StereoRenderer() = default;
    void RunRenderSteps() override;
};

} // namespace kivo::render
