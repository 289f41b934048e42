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

} // namespace kivo::math3d
