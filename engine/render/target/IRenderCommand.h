#pragma once

#include "engine/math3d/Color.h"
#include "engine/render/ID3DDevice.h"

namespace kivo::render {

// What a render step does before it draws: at most one clear, then at most one change of the viewport. Created by the
// renderer, released by the caller. Main thread only.
class IRenderCommand {
public:
    virtual void Release() = 0;
    // Removes the clear and the viewport.
    virtual void ClearCommands() = 0;

    virtual void SetClearDepth(bool enable, float depth) = 0;
    virtual void SetClearColor(bool enable, math3d::Color32 color) = 0;
    virtual void SetClearStencil(bool enable, uint32_t value) = 0;
    // It is not possible to clear only a part: a rectangle with an area switches the clear off.
    virtual void SetClearRect(int32_t x, int32_t y, int32_t width, int32_t height) = 0;
    virtual void SetViewport(const Viewport &viewport) = 0;
    // Fills the viewport with the scene's background color, if nothing has been drawn there in this frame. With
    // `covers`, also if something has, provided that the list clears anything else.
    virtual void SetOwnBackground(bool on, bool covers = true) = 0;

protected:
    ~IRenderCommand() = default;
};

} // namespace kivo::render
