#pragma once

#include "engine/math3d/Color.h"
#include "engine/render/ID3DDevice.h"

namespace kivo::render {

// What a render step does before it draws: at most one clear, then at most one change of the viewport. The renderer
// makes a list, its caller releases it. Main thread.
class IRenderCommand {
public:
    virtual void Release() = 0;
    // Neither clear nor viewport.
    virtual void ClearCommands() = 0;

    virtual void SetClearDepth(bool enable, float depth) = 0;
    virtual void SetClearColor(bool enable, math3d::Color32 color) = 0;
    virtual void SetClearStencil(bool enable, uint32_t value) = 0;
    // Parts can't be cleared: a rectangle that has an area switches the clear off.
    virtual void SetClearRect(int32_t x, int32_t y, int32_t width, int32_t height) = 0;
    virtual void SetViewport(const Viewport &viewport) = 0;
    // The viewport gets the scene's background where the frame has not drawn yet. One that `covers` also lies over what
    // is there, if the list clears something else.
    virtual void SetOwnBackground(bool on, bool covers = true) = 0;

protected:
    ~IRenderCommand() = default;
};

} // namespace kivo::render
