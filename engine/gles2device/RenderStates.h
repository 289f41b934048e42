#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/fx/States.h"

#include <array>

namespace kivo::device {

// The render states, viewport and scissor that the device was asked for, and which of them its context has already.
// Asking costs a store; before a draw only the groups that were touched are looked at, and only what differs goes to
// OpenGL. Assumes that nobody else changes these states in the context; Forget says that somebody did.
class RenderStates {
public:
    struct Size {
        int32_t width = 0;
        int32_t height = 0;
    };

    void Set(uint32_t id, uint32_t value); // a fx::RenderStateId
    void SetViewport(const Viewport &viewport) { viewport_ = viewport; }
    const Viewport &GetViewport() const { return viewport_; }
    void SetScissor(const math3d::IntRect &scissor) { scissor_ = scissor; }
    const math3d::IntRect &GetScissor() const { return scissor_; }
    // Of the surfaces that are drawn to now. Viewport and scissor go back to all of them.
    void SetTarget(Size size);
    Size GetTargetSize() const { return target_; }
    // Of the window's depth buffer, for depth offsets.
    void SetDepthBits(uint32_t bits) { depthBits_ = bits; }

    // Everything that a draw needs. Hot.
    void Apply();
    // Clears the viewport.
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil);
    void Forget();

private:
    using Values = std::array<uint32_t, fx::kRenderStateCount>;
    struct Group;
    static const Group kGroups[];

    void ApplyGroups(uint32_t groups);
    void ApplyArea();

    Values values_{};
    Values applied_{};
    uint32_t dirty_ = ~0u;   // a bit for each group that was touched
    uint32_t unknown_ = ~0u; // groups whose applied values are not known
    Viewport viewport_;
    Viewport appliedViewport_;
    math3d::IntRect scissor_;
    math3d::IntRect appliedScissor_;
    Size target_;
    uint32_t depthBits_ = 24;
};

} // namespace kivo::device
