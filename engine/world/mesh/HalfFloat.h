#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace kivo::world {

// Converts an IEEE 754 half-precision number exactly. Every NaN becomes 0xFFC00000. Hot path.
constexpr float HalfToFloat(uint16_t half) {
    constexpr uint32_t kInfinity = 0x7C00;
    const uint32_t sign = uint32_t(half & 0x8000) << 16, magnitude = half & 0x7FFF;
    if (magnitude > kInfinity) return std::bit_cast<float>(0xFFC00000);
    if (magnitude == kInfinity) return std::bit_cast<float>(sign | 0x7F800000);
    // The multiplication corrects the exponent bias, and normalizes subnormal numbers.
    return std::bit_cast<float>(sign | std::bit_cast<uint32_t>(std::bit_cast<float>(magnitude << 13) * 0x1p112f));
}

// Converts an array, four numbers at a time. Neither array needs to be aligned.
inline void HalvesToFloats(const void *halves, void *floats, size_t count) {
    typedef uint16_t Halves __attribute__((vector_size(8)));
    typedef int32_t Bits __attribute__((vector_size(16)));
    typedef float Floats __attribute__((vector_size(16)));
    const auto widen = [&](size_t first, size_t lanes) {
        Halves narrow = {};
        std::memcpy(&narrow, static_cast<const char *>(halves) + 2 * first, 2 * lanes);
        const Bits half = __builtin_convertvector(narrow, Bits), magnitude = half & 0x7FFF;
        // Multiplying a subnormal number takes a hundred times as long, so convert those as integers.
        const Bits small = std::bit_cast<Bits>(__builtin_convertvector(magnitude, Floats) * 0x1p-24f);
        const Bits large = (magnitude << 13) + (112 << 23) + ((magnitude >= 0x7C00) & (112 << 23));
        const Bits number = (magnitude < 0x400 ? small : large) | ((half > 0x7FFF) & INT32_MIN);
        const Bits wide = magnitude > 0x7C00 ? int32_t(0xFFC00000) : number;
        std::memcpy(static_cast<char *>(floats) + 4 * first, &wide, 4 * lanes);
    };
    for (size_t first = 0; first + 4 <= count; first += 4) widen(first, 4);
    if (count % 4) widen(count - count % 4, count % 4);
}

} // namespace kivo::world
