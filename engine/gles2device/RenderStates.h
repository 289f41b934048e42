#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/fx/States.h"

#include <array>

namespace kivo::device {

// The render states, viewport, and scissor that were set, and which of them the context already has. Setting a state
// only stores it. Apply checks the groups of states that were set, and only calls OpenGL for those that differ. If
// other code changes these states in the context, call Invalidate.
class RenderStates {
public:
    void Set(uint32_t id, uint32_t value); // `id` is an fx::RenderStateId
    uint32_t Get(uint32_t id) const { return values_[id]; }
    // An empty rectangle means the whole target.
    void SetViewport(const Viewport &viewport) { viewport_ = viewport; }
    void SetScissor(const math3d::IntRect &scissor) { scissor_ = scissor; }
    // Sets the size of the new render target. Resets viewport and scissor to the whole target.
    void SetTarget(uint32_t width, uint32_t height);
    const math3d::IntRect &GetTarget() const { return target_; }

    // Applies everything that a draw needs. Hot path.
    void Apply();
    // Clears only the viewport, regardless of the scissor. Respects the write masks.
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil);
    // Turns the scissor test off for copies between surfaces. The next draw turns it on again.
    void SuspendScissor() { OverrideScissorTest(false); }
    void Invalidate();

private:
    using GroupValues = std::array<uint32_t, 7>;

    void OverrideScissorTest(bool on);
    void ApplyGroups(uint32_t groups);
    void ApplyArea();
    void InvalidateArea();

    std::array<uint32_t, fx::kRenderStateCount> values_{};
    // A group contains states that are set by the same GL call. The masks have one bit for each group.
    std::array<GroupValues, 16> applied_{};
    uint32_t dirty_ = ~0u;   // set since the last Apply
    uint32_t unknown_ = ~0u; // the context's values are unknown
    Viewport viewport_;
    Viewport appliedViewport_; // relative to the target, like appliedScissor_
    math3d::IntRect scissor_;
    math3d::IntRect appliedScissor_;
    math3d::IntRect target_;
};

} // namespace kivo::device
