#pragma once

#include <cstdint>

namespace kivo::world {

// The second word of an animation file: the exporter's branch in the top byte, and the version below it.
struct GisVersion {
    static constexpr uint32_t kOldest = 0x20000, kNewest = 0x60001;
    static constexpr uint32_t kLastBranch = 4;
    static constexpr uint32_t kWithSkeleton = 0x60000; // and with animations in separate files

    uint32_t word = 0;

    uint32_t Branch() const { return word >> 24; }
    uint32_t Number() const { return word & 0xFFFFFF; }
    uint32_t Major() const { return Number() >> 16; }
    // In these branches, the animation records still contain events. In the others, events have moved into the .ags
    // file.
    bool HasOwnEvents() const { return Branch() == 1 || Branch() == 2; }
};

} // namespace kivo::world
