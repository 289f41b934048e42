#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace platform::gl {

enum class SamplerState : uint32_t {
    MinFilter, // Filter
    MagFilter,
    MipFilter,
    LodBias,  // the bits of a float
    AddressU, // Address
    AddressV,
    AddressW,
    Anisotropy,  // the value minus 1
    BorderColor, // 0xAARRGGBB
    Count
};
enum class Filter : uint32_t { Nearest, Linear, None /* for mipmaps: only the first level */ };
enum class Address : uint32_t { Clamp, Repeat, Mirror, Border };

using SamplerStates = std::array<uint32_t, size_t(SamplerState::Count)>; // unknown values count as the last one

// What a unit's shader and texture require, independent of the unit's sampler states.
struct SamplerUse {
    bool comparesDepths = false; // for a shadow sampler
    bool topLevelOnly = false;   // no mipmaps
    bool operator==(const SamplerUse &) const = default;
};

// The sampler objects of a context, one for each texture unit. Only for the thread that draws.
class SamplerSet {
public:
    // Creates them in the current context.
    void Create(uint32_t unitCount);

    // Only stores the states. Ignores units that the context does not have. Hot path.
    void Set(uint32_t unit, const SamplerStates &states) {
        if (unit >= units_.size()) return;
        units_[unit].wanted = states;
        units_[unit].isDue = true;
    }
    // Call before a draw that reads the unit. Hot path.
    void Apply(uint32_t unit, SamplerUse use = {}) {
        if (unit >= units_.size()) return;
        if (units_[unit].isDue || units_[unit].use != use) Send(units_[unit], use);
    }

private:
    struct Unit {
        uint32_t name = 0;
        bool isDue = true;
        bool isKnown = false; // the sampler object has the values in `sent`
        SamplerUse use;
        SamplerStates wanted{}, sent{};
    };

    void Send(Unit &unit, SamplerUse use) const;

    std::vector<Unit> units_;
    float mostAnisotropy_ = 1;
};

} // namespace platform::gl
