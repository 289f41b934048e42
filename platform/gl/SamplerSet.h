#pragma once

#include <array>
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
    Anisotropy,  // less one
    BorderColor, // 0xAARRGGBB
    Count
};
enum class Filter : uint32_t { Nearest, Linear, None /* for mipmaps: the first level alone */ };
enum class Address : uint32_t { Clamp, Repeat, Mirror, Border };

using SamplerStates = std::array<uint32_t, size_t(SamplerState::Count)>; // one that there is not counts as the last

// What a unit's shader and its texture ask for, whatever its states are.
struct SamplerUse {
    bool comparesDepths = false; // for a shadow sampler
    bool topLevelOnly = false;   // no mipmaps
    bool operator==(const SamplerUse &) const = default;
};

// How each texture unit of a context reads its texture, whichever that is. For the thread that draws.
class SamplerSet {
public:
    // In the current context.
    void Create(uint32_t unitCount);

    // Only notes it. A unit that the context has not is passed over. Hot.
    void Set(uint32_t unit, const SamplerStates &states) {
        if (unit >= units_.size()) return;
        units_[unit].wanted = states;
        units_[unit].isDue = true;
    }
    // Before a draw that reads the unit. Hot.
    void Apply(uint32_t unit, SamplerUse use = {}) {
        if (unit >= units_.size()) return;
        if (units_[unit].isDue || units_[unit].use != use) Send(units_[unit], use);
    }

private:
    struct Unit {
        uint32_t name = 0;
        bool isDue = true;
        bool isKnown = false; // what the object has
        SamplerUse use;
        SamplerStates wanted{}, sent{};
    };

    void Send(Unit &unit, SamplerUse use) const;

    std::vector<Unit> units_;
    float mostAnisotropy_ = 1;
};

} // namespace platform::gl
