#pragma once

#include "engine/gles2device/GLES2CommandExecutor.h"

namespace kivo::device {

// The states set on the device, and which of them have changed since the last snapshot. A snapshot contains only the
// changed states. It is sent to the executor as bytes, together with the next clear, draw, or copy. Used by the thread
// that owns the device. Hot path.
class GLES2StatesSnapshot {
public:
    struct Target {
        GLFramebuffer *framebuffer = nullptr; // null: the window
        uint32_t width = 0;
        uint32_t height = 0;
        bool operator==(const Target &) const = default;
    };

    // `id` and `unit` must be in range.
    void SetRenderState(uint32_t id, uint32_t value) {
        if (std::exchange(renderStates_[id], value) != value) changed_.renderStates |= uint64_t(1) << id;
    }
    void SetSamplerState(uint32_t unit, uint32_t id, uint32_t value) {
        if (std::exchange(units_[unit][id], value) != value) changed_.units |= uint64_t(1) << unit;
    }
    void SetViewport(const Viewport &viewport);
    const Viewport &GetViewport() const { return area_.viewport; }
    void SetScissor(const math3d::IntRect &scissor);
    const math3d::IntRect &GetScissor() const { return area_.scissor; }
    // Resets viewport and scissor to the whole target.
    void SetTarget(const Target &target);
    const Target &GetTarget() const { return target_; }

    bool HasChanged() const { return changed_.renderStates | changed_.units | changed_.others; }
    // Size of the next snapshot in bytes; 0 if nothing has changed. It is a multiple of the pointer size, so that data
    // after it is aligned.
    size_t GetSize() const { return HasChanged() ? CountBytes() : 0; }
    void TakeSnapshot(std::byte *to);
    // Called by the render thread.
    static void Replay(const std::byte *snapshot, GLES2CommandExecutor &executor);

private:
    struct Area {
        Viewport viewport;
        math3d::IntRect scissor;
    };
    enum Others : uint64_t { kTarget = 1, kArea = 2 };
    // One bit for each state that has changed.
    struct Masks {
        uint64_t renderStates = 0;
        uint64_t units = 0;
        uint64_t others = 0;
    };

    size_t CountBytes() const;

    Masks changed_;
    Target target_;
    Area area_;
    std::array<uint32_t, fx::kRenderStateCount> renderStates_{};
    std::array<SamplerStates, GLES2CommandExecutor::kMaxUnits> units_{};
};

} // namespace kivo::device
