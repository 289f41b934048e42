#pragma once

#include <bit>
#include <cstdint>

namespace kivo::world {

// Widens an IEEE 754 half exactly; every NaN becomes 0xFFC00000. Hot.
constexpr float HalfToFloat(uint16_t half) {
    constexpr uint32_t kInfinity = 0x7C00;
    const uint32_t sign = uint32_t(half & 0x8000) << 16, magnitude = half & 0x7FFF;
    if (magnitude > kInfinity) return std::bit_cast<float>(0xFFC00000);
    if (magnitude == kInfinity) return std::bit_cast<float>(sign | 0x7F800000);
    // The product moves the exponent from the one bias to the other, and normalises what is subnormal.
    return std::bit_cast<float>(sign | std::bit_cast<uint32_t>(std::bit_cast<float>(magnitude << 13) * 0x1p112f));
}

} // namespace kivo::world
