#pragma once

#include "engine/math3d/Color.h"

#include <array>

// Between packed colours and channels from 0 to 1.

namespace kivo::math3d {

// Red, green, blue and alpha, as shaders take them.
constexpr std::array<float, 4> ToChannels(Color32 packed) {
    return {packed.Red() / 255.f, packed.Green() / 255.f, packed.Blue() / 255.f, packed.Alpha() / 255.f};
}

constexpr Color ToColor(Color32 packed) {
    const auto [r, g, b, a] = ToChannels(packed);
    return {r, g, b, a};
}

// Each channel times 255, without its fraction.
constexpr Color32 TruncateColor(const Color &color) {
    const auto toByte = [](float channel) { return uint8_t(channel > 0 ? (channel < 1 ? channel * 255 : 255) : 0); };
    return {toByte(color.a), toByte(color.r), toByte(color.g), toByte(color.b)};
}

// Between the bytes blue, green, red, alpha and red, green, blue, alpha.
constexpr uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF00FF00) | (color & 0xFF) << 16 | (color >> 16 & 0xFF);
}

// Channel by channel, where 255 is 1; without fractions.
constexpr Color32 MultiplyColors(Color32 a, Color32 b) {
    const auto times = [](uint8_t x, uint8_t y) { return uint8_t(x * y / 255); };
    return {times(a.Alpha(), b.Alpha()), times(a.Red(), b.Red()), times(a.Green(), b.Green()),
            times(a.Blue(), b.Blue())};
}

// As Color32::Lerp, for a share from 0 to 1 and bytes in any order, and all channels at once. Hot.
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
