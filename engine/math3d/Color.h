#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::math3d {

// A color as 0xAARRGGBB. The bytes in memory are blue, green, red, alpha.
struct Color32 {
    uint32_t value = 0;

    constexpr Color32() = default;
    constexpr Color32(uint32_t argb) : value(argb) {}
    constexpr Color32(uint8_t a, uint8_t r, uint8_t g, uint8_t b)
        : value(uint32_t(a) << 24 | uint32_t(r) << 16 | uint32_t(g) << 8 | b) {}
    constexpr bool operator==(const Color32 &) const = default;

    constexpr uint8_t Alpha() const { return uint8_t(value >> 24); }
    constexpr uint8_t Red() const { return uint8_t(value >> 16); }
    constexpr uint8_t Green() const { return uint8_t(value >> 8); }
    constexpr uint8_t Blue() const { return uint8_t(value); }

    // Interpolates between a (t = 0) and b (t = 1). Each channel is clamped to 0..255 and truncated.
    void Lerp(Color32 a, Color32 b, float t);
};

// Channels from 0 to 1.
struct Color {
    float r = 0, g = 0, b = 0, a = 0;

    constexpr bool operator==(const Color &) const = default;
    Color32 ToARGB32() const;
};

} // namespace kivo::math3d
