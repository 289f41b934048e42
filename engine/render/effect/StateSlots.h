#pragma once

#include "engine/render/effect/IStatesCache.h"

#include <array>
#include <vector>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

enum class StateGroup : uint32_t { Rasterizer, Depth, Stencil, Blend };

// The state blocks that a draw has chosen: one of each group, and one for each sampler stage. A slot that nobody has
// set, or that was set to null, has its group's first preset, and costs nothing to make, copy or reset.
class StateSlots {
public:
    static constexpr uint32_t kSamplerCount = 16;

    void Reset() { *this = {}; }
    void Set(StateGroup group, StatesPtr states) { groups_[size_t(group)] = std::move(states); }
    // A stage that there is not is ignored.
    void SetSampler(uint32_t stage, StatesPtr states);

    // Never null. Hot.
    const StatesPtr &Get(StateGroup group) const {
        const StatesPtr &states = groups_[size_t(group)];
        return states ? states : GetDefault(group);
    }
    const StatesPtr &GetSampler(uint32_t stage) const;

    // All groups, and the samplers of all stages that the device has.
    void Apply(device::KivoDevice &device) const;

private:
    static const StatesPtr &GetDefault(StateGroup group);

    std::array<StatesPtr, 4> groups_;
    std::vector<StatesPtr> samplers_; // up to the last that was set
};

} // namespace kivo::render
