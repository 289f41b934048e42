#pragma once

#include <cstdint>

namespace cocos2d {

struct Color3B {
    uint8_t r = 0;
    uint8_t g = 0;
    uint8_t b = 0;

    static const Color3B WHITE;
    static const Color3B BLACK;

    constexpr bool operator==(const Color3B &) const = default;
};
inline constexpr Color3B Color3B::WHITE{255, 255, 255};
inline constexpr Color3B Color3B::BLACK{0, 0, 0};

// Also the color of a vertex: the byte order is the same on every device.
struct Color4B {
    uint8_t r = 0;
    uint8_t g = 0;
    uint8_t b = 0;
    uint8_t a = 0;

    static const Color4B WHITE;
    static const Color4B BLACK;

    constexpr Color4B() = default;
    constexpr Color4B(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) : r(red), g(green), b(blue), a(alpha) {}
    constexpr explicit Color4B(const Color3B &color, uint8_t alpha = 255) : Color4B(color.r, color.g, color.b, alpha) {}

    constexpr bool operator==(const Color4B &) const = default;
    constexpr Color3B toColor3B() const { return {r, g, b}; }
    // Multiplies the colors channel by channel.
    constexpr Color4B tinted(const Color4B &by) const {
        return {uint8_t(r * by.r / 255), uint8_t(g * by.g / 255), uint8_t(b * by.b / 255), uint8_t(a * by.a / 255)};
    }
    constexpr Color4B premultiplied() const {
        return {uint8_t(r * a / 255), uint8_t(g * a / 255), uint8_t(b * a / 255), a};
    }
};
inline constexpr Color4B Color4B::WHITE{255, 255, 255, 255};
inline constexpr Color4B Color4B::BLACK{0, 0, 0, 255};

// Rounds to the nearest value from 0 to 255. NaN gives 0.
constexpr uint8_t roundToByte(double value) { return value >= 255 ? 255 : value > 0 ? uint8_t(value + 0.5) : 0; }

// Channels from 0 to 1.
struct Color4F {
    float r = 0;
    float g = 0;
    float b = 0;
    float a = 0;

    static const Color4F WHITE;

    constexpr Color4F() = default;
    constexpr Color4F(float red, float green, float blue, float alpha) : r(red), g(green), b(blue), a(alpha) {}
    constexpr explicit Color4F(const Color4B &c) : Color4F(c.r / 255.f, c.g / 255.f, c.b / 255.f, c.a / 255.f) {}

    constexpr bool operator==(const Color4F &) const = default;
    constexpr Color4B toColor4B() const {
        return {roundToByte(r * 255), roundToByte(g * 255), roundToByte(b * 255), roundToByte(a * 255)};
    }
};
inline constexpr Color4F Color4F::WHITE{1, 1, 1, 1};

} // namespace cocos2d
