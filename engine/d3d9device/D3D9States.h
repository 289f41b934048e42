#pragma once

#include "engine/d3d9device/D3D9Driver.h"
#include "engine/fx/States.h"

#include <array>

namespace kivo::device {

// The requested render and sampler states, and those that Direct3D has. If a state is changed and changed back between
// two draws, there is no call. Ids and samplers must be in range. Hot path.
class D3D9States {
public:
    void SetRenderState(uint32_t id, uint32_t value) { render_.Set(id, value); }
    void SetSamplerState(uint32_t sampler, uint32_t id, uint32_t value) {
        if (samplers_[sampler].Set(id, value)) changedSamplers_ |= 1u << sampler;
    }

    // Turns mipmaps off, whatever the sampler's states are.
    void SetTopLevelOnly(uint32_t sampler, bool on) {
        if (bool(topLevelSamplers_ >> sampler & 1) == on) return;
        topLevelSamplers_ ^= 1u << sampler;
        samplers_[sampler].Invalidate(uint64_t(1) << fx::SS_MipFilter);
        changedSamplers_ |= 1u << sampler;
    }

    // Call if Direct3D's states are unknown. All states are then sent again.
    void Invalidate(d3d::IDirect3DDevice9 &device);
    // Only updates the states whose bits are set in `ids`.
    void UpdateRenderStates(d3d::IDirect3DDevice9 &device, uint64_t ids = fx::kAllRenderStates);
    void UpdateSamplerStates(d3d::IDirect3DDevice9 &device);

private:
    template <uint32_t count>
    struct Cache {
        bool Set(uint32_t id, uint32_t value) {
            if (wanted[id] == value) return false;
            wanted[id] = value;
            changed |= uint64_t(1) << id;
            return true;
        }
        void Invalidate(uint64_t ids = (uint64_t(1) << count) - 1) {
            changed |= ids;
            unknown |= ids;
        }
        // Calls `send`(id, value) for each of these states that has to be updated.
        void Flush(uint64_t ids, auto send);

        uint64_t changed = 0, unknown = 0; // one bit for each id
        std::array<uint32_t, count> wanted{}, applied{};
    };

    void UpdateCullMode(d3d::IDirect3DDevice9 &device);

    Cache<fx::kRenderStateCount> render_;
    d3d::D3DCULL cullMode_ = d3d::D3DCULL_NONE;
    uint32_t changedSamplers_ = 0;
    uint32_t topLevelSamplers_ = 0;
    std::array<Cache<fx::kSamplerStateCount>, kD3D9SamplerCount> samplers_;
};

} // namespace kivo::device
