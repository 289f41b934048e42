#pragma once

#include "engine/gles2device/GLES2Player.h"

namespace kivo::device {

// The states that the device was asked for, and which of them its player has not heard of yet. A snapshot is those
// alone, as bytes that travel with the next clear, draw or copy; where nothing has changed it has none. For the thread
// that owns the device. Hot.
class GLES2StatesSnapshot {
public:
    struct Target {
        GLFramebuffer *framebuffer = nullptr; // null: the window
        uint32_t width = 0;
        uint32_t height = 0;
        bool operator==(const Target &) const = default;
    };

    // Ids and units are in range.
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
    // Viewport and scissor go back to all of it.
    void SetTarget(const Target &target);
    const Target &GetTarget() const { return target_; }

    bool HasChanged() const { return changed_.renderStates | changed_.units | changed_.others; }
    // Bytes of the next snapshot; what follows them is aligned for pointers.
    size_t GetSize() const { return HasChanged() ? CountBytes() : 0; }
    void TakeSnapshot(std::byte *to);
    // The thread that draws.
    static void Replay(const std::byte *snapshot, GLES2Player &player);

private:
    struct Area {
        Viewport viewport;
        math3d::IntRect scissor;
    };
    enum Others : uint64_t { kTarget = 1, kArea = 2 };
    // A bit for each that has changed.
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
    std::array<SamplerStates, GLES2Player::kMostUnits> units_{};
};

} // namespace kivo::device
