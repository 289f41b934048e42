#pragma once

#include "engine/render/effect/IStatesCache.h"

#include <array>
#include <span>
#include <unordered_map>

namespace kivo::render {

// A look-up packs the values into one key and probes one hash table.
class StatesCache final : public IStatesCache {
public:
    static StatesCache &Instance();

    const StatesPtr &GetRasterizerStates(const RasterizerDesc &desc) override;
    const StatesPtr &GetDepthStates(const DepthDesc &desc) override;
    const StatesPtr &GetStencilStates(const StencilDesc &desc) override;
    const StatesPtr &GetBlendStates(const BlendDesc &desc) override;
    const StatesPtr &GetSamplerStates(const SamplerDesc &desc) override;

    const StatesPtr &GetRasterizerPreset() const override { return rasterizerPreset_; }
    const StatesPtr &GetDepthPreset(DepthPreset preset) const override { return depthPresets_[size_t(preset)]; }
    const StatesPtr &GetStencilPreset() const override { return stencilPreset_; }
    const StatesPtr &GetBlendPreset(BlendPreset preset) const override { return blendPresets_[size_t(preset)]; }
    const StatesPtr &GetSamplerPreset() const override { return samplerPreset_; }

private:
    // All blocks with the same set of state ids.
    class Group {
    public:
        Group(std::initializer_list<uint32_t> ids, fx::StateKind kind);
        const StatesPtr &Get(std::initializer_list<uint32_t> values); // in the order of the ids

    private:
        StatesPtr prototype_;
        std::unordered_multimap<uint64_t, StatesPtr>
            blocks_; // not a map, because a value that is too wide for its state changes the bits of others
    };

    StatesCache();
    ~StatesCache() = delete; // lives as long as the process

    Group rasterizer_, depth_, stencil_, blend_, sampler_;
    StatesPtr rasterizerPreset_;
    std::array<StatesPtr, 3> depthPresets_;
    StatesPtr stencilPreset_;
    std::array<StatesPtr, 10> blendPresets_;
    StatesPtr samplerPreset_;
};

} // namespace kivo::render
