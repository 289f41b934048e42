#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string>

// Generates textures from functions, for tests and for the sample's assets.
namespace kivo::tests {

// Smooth step: 0 up to `from`, 1 from `to` on.
inline float Ramp(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
    return t * t * (3 - 2 * t);
}

// Smooth noise from -1 to 1. Repeats after `period`, so that textures can be tiled.
inline float Noise(float x, float y, int period = 4096) {
    const auto corner = [&](int dx, int dy) {
        const auto wrap = [&](float at, int step) {
            return uint32_t(int(std::floor(at)) + step + 4096 * period) % uint32_t(period);
        };
        uint32_t bits = wrap(x, dx) * 374761393 + wrap(y, dy) * 668265263 + uint32_t(period);
        bits = (bits ^ bits >> 13) * 1274126177;
        return float((bits ^ bits >> 16) & 0xFFFF) / 0x8000 - 1;
    };
    const float u = Ramp(0, 1, x - std::floor(x)), v = Ramp(0, 1, y - std::floor(y));
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), u), std::lerp(corner(0, 1), corner(1, 1), u), v);
}

// Returns a .dds file with the colors of `colorAt(u, v)`, for u and v from 0 to 1. With mip levels, a square texture
// does not flicker in the distance.
std::string PaintPicture(uint32_t width, uint32_t height, bool hasLevels, auto colorAt) {
    using math3d::Vector3;
    const uint32_t levels = hasLevels ? uint32_t(std::bit_width(width)) : 1;
    common::ByteWriter out;
    out.WriteText("DDS ");
    for (const uint32_t word : {124u, 0x2100Fu, height, width, 4 * width, 0u, levels}) out.Write<uint32_t>(word);
    out.WriteZeros(44);
    // A8R8G8B8, and a texture with mip levels.
    for (const uint32_t word : {32u, 0x41u, 0u, 32u, 0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u, 0x401008u})
        out.Write<uint32_t>(word);
    out.WriteZeros(16);
    for (uint32_t step = 1; step < 1u << levels; step *= 2)
        for (uint32_t y = 0; y < height; y += step)
            for (uint32_t x = 0; x < width; x += step) {
                Vector3 sum;
                for (uint32_t i = 0; i < step * step; ++i)
                    sum += colorAt(float(x + i % step) / float(width), float(y + i / step) / float(height));
                const Vector3 mean = sum / float(step * step);
                for (const float channel : {mean.z, mean.y, mean.x, 1.f})
                    out.Write<uint8_t>(uint8_t(std::clamp(channel, 0.f, 1.f) * 255));
            }
    return out.Take();
}

// Returns a .dds file of ground seen from close up: grains of two colors in several sizes. The largest grains are 1 /
// `coarsest` of the side.
inline std::string PaintGrain(uint32_t side, const math3d::Vector3 &dark, const math3d::Vector3 &light, int coarsest) {
    return PaintPicture(side, side, true, [&](float u, float v) {
        float share = 0.5f;
        for (int period = coarsest; period <= int(side) / 2; period *= 2)
            share += 0.15f * Noise(u * float(period), v * float(period), period);
        return dark + (light - dark) * share;
    });
}

// Returns a .png file with the colors of `colorAt(column, row)`, as 0xAARRGGBB. Pixels count from the top left.
std::string PaintSprite(uint32_t width, uint32_t height, auto colorAt) {
    const auto pixels = image::SurfaceDataBitmap::Create(width, height, image::PF_A8R8G8B8, 2);
    for (uint32_t row = 0; row < height; ++row)
        for (uint32_t column = 0; column < width; ++column) {
            const uint32_t color = colorAt(float(column), float(row));
            std::memcpy(pixels->GetData() + row * pixels->GetPitch() + 4 * column, &color, 4);
        }
    uint32_t size = 0;
    const image::SharedBytes file = pixels->Save(image::ImageFileType::PNG, size);
    return {reinterpret_cast<const char *>(file.get()), size};
}

// Returns a .png file of a white square. `alphaAt` gets x and y from -1 to 1.
std::string PaintSpot(auto alphaAt) {
    constexpr uint32_t kSize = 64;
    return PaintSprite(kSize, kSize, [&](float column, float row) {
        const float alpha = alphaAt(2.f * column / (kSize - 1) - 1, 2.f * row / (kSize - 1) - 1);
        return uint32_t(std::clamp(alpha, 0.f, 1.f) * 255) << 24 | 0xFFFFFF;
    });
}

} // namespace kivo::tests
