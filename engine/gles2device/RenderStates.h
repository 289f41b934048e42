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
    void Set(uint32_t id, uint32_t value); // a fx::RenderStateId
    uint32_t Get(uint32_t id) const { return values_[id]; }
    // Empty ones stand for the whole target.
    void SetViewport(const Viewport &viewport) { viewport_ = viewport; }
    void SetScissor(const math3d::IntRect &scissor) { scissor_ = scissor; }
    // The surfaces that are drawn to from now on. Viewport and scissor go back to all of them.
    void SetTarget(uint32_t width, uint32_t height);
    const math3d::IntRect &GetTarget() const { return target_; }

    // Everything that a draw needs. Hot.
    void Apply();
    // The viewport only, whatever the scissor is, and what the write masks allow.
    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil);
    // For copies between surfaces, which the scissor rectangle would cut. The next draw has it back.
    void SuspendScissor() { OverrideScissorTest(false); }
    void Forget();

private:
    using GroupValues = std::array<uint32_t, 7>;

    void OverrideScissorTest(bool on);
    void ApplyGroups(uint32_t groups);
    void ApplyArea();
    void ForgetArea();

    std::array<uint32_t, fx::kRenderStateCount> values_{};
    // States that go to OpenGL together are a group; the masks have a bit for each.
    std::array<GroupValues, 16> applied_{};
    uint32_t dirty_ = ~0u;   // touched since they were applied
    uint32_t unknown_ = ~0u; // the context may have anything
    Viewport viewport_;
    Viewport appliedViewport_; // both relative to the target
    math3d::IntRect scissor_;
    math3d::IntRect appliedScissor_;
    math3d::IntRect target_;
};

} // namespace kivo::device
