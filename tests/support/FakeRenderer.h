#pragma once

#include "engine/render/Renderer.h"

namespace kivo::tests {

// The renderer without a device, for code that needs one. Frames begin and end, but nothing is drawn. Cameras, lights
// and contexts are the real ones. Tests override the functions that they observe. Link kivo_render.
class FakeRenderer : public render::Renderer {
public:
    bool Initialize(int32_t, const render::DeviceMode &) override { return true; }
    int32_t SetRenderMode(const render::DeviceMode &) override { return 0; }
    bool BeginFrame() override { return true; }
    bool Render() override { return true; }
    void EndRender() override {}
};

} // namespace kivo::tests
