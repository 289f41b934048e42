#pragma once

#include <bit>
#include <cstdint>

// Half floats without infinities and NaN: 31 is an exponent like any other, and the largest number is 131008. Used for
// baked light. Meshes use the usual half floats of mesh/HalfFloat.h.

namespace kivo::world {

// Rounds to nearest, ties to even. A value that is too large, or NaN, becomes the largest number with its sign.
constexpr uint16_t FloatToFiniteHalf(float value) {
    constexpr uint32_t kMax = 0x47FFEFFF, kMinNormal = 0x38800000, kRebase = 112u << 23;
    const uint32_t bits = std::bit_cast<uint32_t>(value), sign = bits >> 16 & 0x8000, magnitude = bits & 0x7FFFFFFF;
    if (magnitude > kMax) return uint16_t(sign | 0x7FFF);
    uint32_t wide = magnitude - kRebase;
    if (magnitude < kMinNormal) {
        const uint32_t shift = 113 - (magnitude >> 23);
        wide = shift < 24 ? (0x800000 | (magnitude & 0x7FFFFF)) >> shift : 0;
    }
    return uint16_t(sign | (wide + 0xFFF + (wide >> 13 & 1)) >> 13);
}

constexpr float FiniteHalfToFloat(uint16_t half) {
    const uint32_t magnitude = half & 0x7FFF;
    const float value =
        magnitude < 0x400 ? float(magnitude) * 0x1p-24f : std::bit_cast<float>((magnitude << 13) + (112u << 23));
    return half & 0x8000 ? -value : value;
}

} // namespace kivo::world
