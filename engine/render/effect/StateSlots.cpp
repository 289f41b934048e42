/*
 * Fills the gaps in a set of state slots with presets from StatesCache, and sends the complete set
 * to the device. Empty slots are resolved when they are read, not when they are stored.
 */
#include "engine/render/effect/StateSlots.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/effect/StatesCache.h"

namespace kivo::render {

const StatesPtr &StateSlots::GetDefault(StateGroup group) {
    static const StatesCache &cache = StatesCache::Instance();
    // The order must be that of the enumerators of StateGroup, because the group is the index.
    static const StatesPtr *const defaults[] = {&cache.GetRasterizerPreset(),
                                                &cache.GetDepthPreset(DepthPreset::TestAndWrite),
                                                &cache.GetStencilPreset(), &cache.GetBlendPreset(BlendPreset::Off)};
    return *defaults[size_t(group)];
}

void StateSlots::SetSampler(uint32_t stage, StatesPtr states) {
    // Only a real block makes the list longer: setting stage 5 of an empty list gives it six
    // entries, while null there changes nothing.
    if (states && stage < kSamplerCount && stage >= samplers_.size()) samplers_.resize(stage + 1);
    if (stage < samplers_.size()) samplers_[stage] = std::move(states);
}

const StatesPtr &StateSlots::GetSampler(uint32_t stage) const {
    return stage < samplers_.size() && samplers_[stage] ? samplers_[stage] : StatesCache::Instance().GetSamplerPreset();
}

void StateSlots::Apply(device::KivoDevice &device) const {
    for (uint32_t group = 0; group < groups_.size(); ++group) device.SetStateBlock(Get(StateGroup(group)).get());
    // Stages past the end of the list are set too, to the preset, so that no sampler of an earlier
    // draw remains.
    for (uint32_t stage = 0, count = std::min(device.GetSamplerCount(), kSamplerCount); stage < count; ++stage)
        device.SetSamplerStateBlock(stage, GetSampler(stage).get());
}

} // namespace kivo::render
