/*
 * Runs the normal render steps once for each half of the window, by narrowing the viewport of the
 * back buffer before each pass.
 */
#include "engine/render/StereoRenderer.h"

#include "engine/render/D3DDevice.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

StereoRenderer &StereoRenderer::Instance() {
    static StereoRenderer &renderer = *new StereoRenderer;
    return renderer;
}

void StereoRenderer::RunRenderSteps() {
    RenderTargetMgr &targets = RenderTargetMgr::Instance();
    RenderTarget &backBuffer = *targets.GetRenderTarget(kBackBuffer);
    const Viewport whole = backBuffer.GetViewport();
    Viewport half = whole;
    // At a width of 1920 the passes start at x 0 and 960, both 960 wide.
    half.width = D3DDevice::Instance().GetMode().width / 2;
    targets.BeginRun();
    for (int32_t x : {0, half.width}) {
        half.x = x;
        backBuffer.SetViewport(half);
        targets.RepeatRun(); // each half clears its own part, because a clear is limited to the viewport
        Renderer::RunRenderSteps();
    }
    // The next frame reads its full viewport from the back buffer, so it has to be restored here.
    backBuffer.SetViewport(whole);
}

} // namespace kivo::render
