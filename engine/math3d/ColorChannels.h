#pragma once

#include "engine/math3d/Color.h"

#include <array>

// Conversions between packed colors and channels from 0 to 1.

namespace kivo::math3d {

// Returns red, green, blue, and alpha, which is the order in shaders.
constexpr std::array<float, 4> ToChannels(Color32 packed) {
    return {packed.Red() / 255.f, packed.Green() / 255.f, packed.Blue() / 255.f, packed.Alpha() / 255.f};
}

constexpr Color ToColor(Color32 packed) {
    const auto [r, g, b, a] = ToChannels(packed);
    return {r, g, b, a};
}

// Multiplies each channel by 255 and truncates the result.
constexpr Color32 TruncateColor(const Color &color) {
    const auto toByte = [](float channel) { return uint8_t(channel > 0 ? (channel < 1 ? channel * 255 : 255) : 0); };
    return {toByte(color.a), toByte(color.r), toByte(color.g), toByte(color.b)};
}

// Converts between the byte orders blue, green, red, alpha and red, green, blue, alpha.
constexpr uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF00FF00) | (color & 0xFF) << 16 | (color >> 16 & 0xFF);
}

// Multiplies each channel, where 255 means 1. Truncates the results.
constexpr Color32 MultiplyColors(Color32 a, Color32 b) {
    const auto times = [](uint8_t x, uint8_t y) { return uint8_t(x * y / 255); };
    return {times(a.Alpha(), b.Alpha()), times(a.Red(), b.Red()), times(a.Green(), b.Green()),
            times(a.Blue(), b.Blue())};
}

// A faster Color32::Lerp that processes all channels at once. `share` must be between 0 and 1. The bytes can have any
// order. Hot path.
inline uint32_t MixColors(uint32_t from, uint32_t to, float share) {
    typedef uint32_t Bits4 __attribute__((vector_size(16)));
    typedef int32_t Int4 __attribute__((vector_size(16)));
    typedef float Float4 __attribute__((vector_size(16)));
    const auto spread = [](uint32_t c) {
        return __builtin_convertvector(Int4(Bits4{c, c >> 8, c >> 16, c >> 24} & 255), Float4);
    };
    const auto mixed = Bits4(__builtin_convertvector(spread(from) + (spread(to) - spread(from)) * share, Int4));
    return mixed[0] | mixed[1] << 8 | mixed[2] << 16 | mixed[3] << 24;
}

} // namespace kivo::math3d
