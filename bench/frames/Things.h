#pragma once

#include "tests/support/Shapes.h"

namespace kivo::bench {

// Shapes, textures and motion, shared by the files of the games and the floor program. Lengths are in pixels.

constexpr int kBones = 60;
constexpr float kBoneLength = 0.8f;

inline tests::Shape MakeCrate() { return tests::Shape::Box({3, 2, 2}); }

// A tube of 3,000 vertices that stands on the origin. Each ring of vertices follows two bones of a chain.
inline tests::Shape MakeWorm() {
    return tests::Shape::Grid(49, kBones - 1, [](float u, float v) {
        const float around = 2 * std::numbers::pi_v<float> * u;
        const auto bone = uint8_t(std::lround((1 - v) * (kBones - 1)));
        const math3d::Vector3 normal = {std::cos(around), 0, std::sin(around)};
        return tests::ShapeVertex{.position = normal * 4 + math3d::Vector3{0, bone * kBoneLength, 0},
                                  .normal = normal,
                                  .uv = {u, v},
                                  .bones = {bone, uint8_t(std::max(bone - 1, 0)), 255, 255},
                                  .weights = {0.5f, 0.5f, 0, 0}};
    });
}

// Returns the rotation of a bone around z, relative to its parent, in radians. `phase` is from 0 to 1.
inline float GetBend(int bone, float phase) {
    return 0.07f * std::sin(2 * std::numbers::pi_v<float> * phase + 0.12f * float(bone));
}

// The models use the first texture, and the sprites all four in turn. Colors are 0xAARRGGBB.
constexpr int kTextures = 4, kTextureSize = 8;
inline std::vector<uint32_t> PaintTexture(int index) {
    constexpr uint32_t kUpper[kTextures] = {0xFFFF9020, 0xFF40C040, 0xFF4070FF, 0xFFE040C0};
    std::vector<uint32_t> pixels(kTextureSize * kTextureSize, 0xFFE0E0E0);
    std::fill_n(pixels.begin(), pixels.size() / 2, kUpper[index]);
    return pixels;
}

} // namespace kivo::bench
