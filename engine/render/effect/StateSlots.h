#pragma once

#include "engine/render/effect/IStatesCache.h"

#include <array>
#include <vector>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

enum class StateGroup : uint32_t { Rasterizer, Depth, Stencil, Blend };

// The state blocks for a draw: one for each group, and one for each sampler stage. A slot that is not set, or set to
// null, uses the first preset of its group. Such slots cost nothing to create, copy, or reset.
class StateSlots {
public:
    static constexpr uint32_t kSamplerCount = 16;

    void Reset() { *this = {}; }
    void Set(StateGroup group, StatesPtr states) { groups_[size_t(group)] = std::move(states); }
    // Ignored if the stage does not exist.
    void SetSampler(uint32_t stage, StatesPtr states);

    // Never null. Hot path.
    const StatesPtr &Get(StateGroup group) const {
        const StatesPtr &states = groups_[size_t(group)];
        return states ? states : GetDefault(group);
    }
    const StatesPtr &GetSampler(uint32_t stage) const;

    // Sets all groups, and the samplers of all stages that the device has.
    void Apply(device::KivoDevice &device) const;

private:
    static const StatesPtr &GetDefault(StateGroup group);

    std::array<StatesPtr, 4> groups_;
    std::vector<StatesPtr> samplers_; // up to the last that was set
};

} // namespace kivo::render
