#pragma once

#include "platform/d3d9/gl/Context.h"

namespace platform::d3d9 {

// The render states, with the viewport and the scissor rectangle. Setting them only stores the values. The next draw
// sends the changed ones, together with those that OpenGL takes in the same call. Hot path.
class RenderStates {
public:
    RenderStates();

    void Set(D3DRENDERSTATETYPE state, uint32_t value);
    void SetViewport(const D3DVIEWPORT9 &viewport);
    void SetScissor(const RECT &rect);
    // Null if there is no depth surface.
    void SetDepthFormat(const Format *format);
    Size GetViewportSize() const { return {viewport_.Width, viewport_.Height}; }

    void Apply() {
        if (due_) ApplyDue();
    }
    // Clears the bound framebuffer.
    void Clear(uint32_t flags, uint32_t argb, float depth, uint32_t stencil);
    // Turns the scissor test off for a copy, until the next draw.
    void SuspendScissor();

private:
    void ApplyDue();
    void ApplyDepth() const;
    void ApplyDepthBias() const;
    void ApplyStencil() const;
    void ApplyBlending() const;
    void ApplyColorMask() const;
    void ApplyFaces() const;
    void ApplyScissor() const;
    void ApplyViewport() const;

    uint32_t due_ = ~0u; // a bit for each group
    std::array<uint32_t, kRenderStateTypeCount> values_{};
    D3DVIEWPORT9 viewport_;
    RECT scissor_;
    const Format *depthFormat_ = nullptr;
};

} // namespace platform::d3d9
